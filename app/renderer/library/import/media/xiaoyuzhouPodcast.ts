// Episodes on Xiaoyuzhou. Their pages carry the data from which they were made.

import { parseHtml } from '../parseMarkup.ts'
import { fetchImageAsDataUrl, fetchPageText } from '../web/webPage.ts'
import { isOnSite, pathOf } from '../web/webSites.ts'
import type { PodcastResolver } from './podcastResolver.ts'

/** The fields that are read here. Any of them may be missing. */
interface Episode {
  title?: string
  isPrivateMedia?: boolean
  payType?: string
  enclosure?: { url?: string }
  media?: { source?: { url?: string } }
  podcast?: { title?: string; author?: string }
  image?: string | { picUrl?: string; smallPicUrl?: string }
}

export const xiaoyuzhouPodcast: PodcastResolver = {
  isEpisodeUrl: (link) => isOnSite(link, 'xiaoyuzhou') && /\/episode\/[a-z\d]/i.test(pathOf(link)),

  async resolve(link) {
    const page = parseHtml(await fetchPageText(link))
    const meta = (name: string) => page.querySelector(`meta[property="${name}"]`)?.getAttribute('content') ?? ''
    const { title, isPrivateMedia, payType, enclosure, media, podcast, image } = readNextDataEpisode(page)
    // A missing payType counts as free. The check comes before the sound is looked up, so a paid
    // episode is refused even when its data gives an address.
    if (isPrivateMedia || (payType && payType !== 'FREE')) throw new Error('XIAOYUZHOU_PRIVATE_MEDIA')
    // An empty address counts as missing here, so the next source is tried; the page's head comes
    // last.
    const audioUrl = enclosure?.url || media?.source?.url || meta('og:audio')
    if (!audioUrl) throw new Error('XIAOYUZHOU_AUDIO_NOT_FOUND')
    // typeof null is 'object' too, so the optional access keeps a null image from throwing.
    const picture = typeof image === 'object' ? image?.picUrl || image?.smallPicUrl : image
    return {
      episodeUrl: link,
      audioUrl,
      title: title || meta('og:title'),
      podcastName: podcast?.title || podcast?.author || '小宇宙',
      coverData: await fetchImageAsDataUrl(picture || meta('og:image')),
    }
  },
}

function readNextDataEpisode(page: Document): Episode {
  try {
    // A page without the element makes JSON.parse throw on the empty text, and missing props or
    // pageProps throw on the next line; both end in the catch, while a null episode gives an empty
    // object.
    const data = JSON.parse(page.getElementById('__NEXT_DATA__')?.textContent ?? '')
    return data.props.pageProps.episode ?? {}
  } catch {
    return {} // the page's own head still names the audio file
  }
}

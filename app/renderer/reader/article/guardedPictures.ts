// Has the main process fetch the pictures that the page cannot load by itself: it loads none over an unsafe connection,
// and the hosts of WeChat and Zhihu refuse the pages of others.

import { fetchImageAsDataUrl, isGuardedPicture } from '../../library/import/web/webPage.ts'
import { isDesktop } from '../../platform/index.ts'

/** Fetches the pictures, and returns the function that stops this. A picture that cannot be fetched stays as it was. */
export function loadGuardedPictures(article: HTMLElement): () => void {
  let isOver = false
  async function load(picture: HTMLImageElement, address: string): Promise<void> {
    const loaded = await fetchImageAsDataUrl(address)
    if (loaded && !isOver) picture.src = loaded
  }
  for (const picture of isDesktop() ? article.querySelectorAll('img') : []) {
    const address = picture.dataset.src ?? picture.src
    if (isGuardedPicture(address)) void load(picture, address)
  }
  return () => {
    isOver = true
  }
}

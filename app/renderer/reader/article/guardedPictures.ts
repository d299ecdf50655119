// Pictures of WeChat and Zhihu. Their hosts refuse a page that is not their own, so the main process fetches them.

import { fetchImageAsDataUrl } from '../../library/import/webPage.ts'
import { isOnSite } from '../../library/import/webSites.ts'
import { isDesktop } from '../../platform/index.ts'

const HOSTS = ['wechatPictures', 'wechatPortraits', 'zhihuPictures'] as const

/** Answers how to stop. A picture that cannot be fetched stays as it was. */
export function loadGuardedPictures(article: HTMLElement): () => void {
  let isOver = false
  async function load(picture: HTMLImageElement, address: string): Promise<void> {
    const loaded = await fetchImageAsDataUrl(address)
    if (loaded && !isOver) picture.src = loaded
  }
  for (const picture of isDesktop() ? article.querySelectorAll('img') : []) {
    const address = picture.dataset.src ?? picture.src
    if (HOSTS.some((host) => isOnSite(address, host))) void load(picture, address)
  }
  return () => {
    isOver = true
  }
}

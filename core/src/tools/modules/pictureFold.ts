// The data of a pasted picture is stored in the page, and can be a thousand times larger than the page's text. The
// model sees a short placeholder instead, which is replaced by the data again in the text that it writes.

import type { UiLanguage } from '../../language.ts'
import { joinNames, toolError } from '../toolError.ts'

/** The data of the pictures by id: p1, p2, … in the order of the page. */
export type FoldedPictures = ReadonlyMap<string, string>

/** The least length of data that is folded. Shorter data stays in the text. */
const MIN_DATA_CHARS = 100

const DATA_ADDRESS = new RegExp(`data:[\\w.+-]+/[\\w.+-]+(?:;[\\w.+=-]+)*,[^\\s"'()<>]{${MIN_DATA_CHARS},}`, 'g')

/** Group 1: the id, also a damaged one, so that `unfoldPictures` can refuse it. */
export const PICTURE_PLACEHOLDER_RE = /quillmere-picture:([\w-]*)/g

/** Moves the data into `pictures` and returns the text with placeholders. */
export function foldPictures(text: string, pictures: Map<string, string>): string {
  return text.replace(DATA_ADDRESS, (address) => {
    const id = `p${pictures.size + 1}`
    pictures.set(id, address)
    return `quillmere-picture:${id}`
  })
}

/** Throws for a placeholder that does not belong to this page. */
export function unfoldPictures(text: string, pictures: FoldedPictures, lang: UiLanguage = 'zh'): string {
  return text.replace(PICTURE_PLACEHOLDER_RE, (placeholder, id: string) => {
    const address = pictures.get(id)
    if (address !== undefined) return address
    throw toolError(lang, {
      zh: `正文里的占位「${placeholder}」不指向这一页的任何图片。图片占位只能从这一页读出来的正文里原样搬用，不要自己编，也不要用到别的页面里。`,
      en: `The placeholder "${placeholder}" points to no picture of this page. Picture placeholders can only be copied verbatim from the text read from this page; do not make them up or use them in another page.`,
    })
  })
}

/** Throws if a completely new body lacks a picture: the model may have removed its placeholder by mistake. */
export function checkPicturesKept(text: string, pictures: FoldedPictures, lang: UiLanguage): void {
  const kept = new Set([...text.matchAll(PICTURE_PLACEHOLDER_RE)].map(([, id = '']) => id))
  const missing = [...pictures.keys()].filter((id) => !kept.has(id))
  if (missing.length === 0) return
  const list = joinNames(
    lang,
    missing.map((id) => `quillmere-picture:${id}`),
  )
  throw toolError(lang, {
    zh: `新正文里少了 ${missing.length} 张图片的占位：${list}。要保留就把带这个占位的图片原样放回；要删除请用精确替换去掉那张图片。`,
    en: `The new body is missing the placeholder(s) of ${missing.length} picture(s): ${list}. To keep a picture, put the image with its placeholder back unchanged; to delete it, remove that image with an exact replacement.`,
  })
}

// The wiki's pages for a call that changes some of them.

import { norm } from './matchByName.ts'
import type { WikiPageInfo } from './records.ts'
import type { WikiPageDeps } from './toolDeps.ts'

/**
 * `names` are all that the call names or makes, by title or path. One that is not exactly a known page's may be that of
 * a page which another program has just written: the folder is then read anew, or the call could take "Sleep and dreams"
 * for "Sleep".
 */
export async function pagesToChange(
  names: readonly string[],
  listWikiPages: WikiPageDeps['listWikiPages'],
): Promise<readonly WikiPageInfo[]> {
  const pages = await listWikiPages()
  const isKnown = (name: string) =>
    pages.filter(({ rel, title }) => rel === name || norm(title) === norm(name)).length === 1
  return names.every(isKnown) ? pages : listWikiPages('anew')
}

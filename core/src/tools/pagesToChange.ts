// Lists the wiki's pages for a call that changes some of them.

import { norm } from './matchByName.ts'
import type { WikiPageInfo } from './records.ts'
import type { WikiPageDeps } from './toolDeps.ts'

/**
 * `names` are the titles or paths of all pages that the call names or creates. If one matches no known page exactly,
 * another program may just have written that page. The folder is then read again: otherwise the call could take "Sleep
 * and dreams" for "Sleep".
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

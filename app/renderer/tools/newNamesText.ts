// Tells a caller that names a page by its old name what the page is called now. The user may have renamed it since the
// model last saw it, and a similar name is not always among those that a tool offers.

import { asStringArray, type ToolArgs } from '@quillmere/core/tools/args.ts'
import { norm } from '@quillmere/core/tools/matchByName.ts'
import { pick } from '@quillmere/core/tools/toolError.ts'
import { currentUiLanguage } from '../i18n/index.ts'
import { titleOfRel } from '../wiki/paths.ts'
import { formerRels, newRelOf } from '../wiki/rename/newNames.ts'
import { useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../wiki/useWikiStore.ts'

/** Returns the refusal, with the new names of the pages that the call names and the refusal does not. */
export function withNewNames(refusal: string, args: ToolArgs): string {
  const { root } = useWikiStore.getState()
  const { index } = useWikiIndexStore.getState()
  const named = new Set(asStringArray(Object.values(args)).map(norm))
  const sentences = formerRels(root ?? '').flatMap((rel) => {
    const [title, newTitle] = [titleOfRel(rel), titleOfRel(newRelOf(root ?? '', rel) ?? '')]
    const isMeant = (named.has(norm(title)) || named.has(norm(rel))) && !index.byRel.has(rel)
    if (!isMeant || refusal.includes(newTitle)) return []
    return pick(currentUiLanguage(), {
      zh: `（「${title}」已改名为「${newTitle}」。）`,
      en: ` ("${title}" is now called "${newTitle}".)`,
    })
  })
  return refusal + sentences.join('')
}

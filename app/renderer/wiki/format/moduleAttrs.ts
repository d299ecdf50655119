// The guard at every place where a module's attributes enter the editor, in the interface's language.
import { parseModuleFence } from '@quillmere/core/wikiModuleFence.ts'
import {
  type ModuleAttrs,
  moduleAttrIssue,
  type UncheckedModuleAttrs,
  unknownModuleAttrKeys,
} from '@quillmere/core/wikiModuleSpec.ts'
import { i18n } from '../../i18n/index.ts'

export function assertModuleAttrs(attrs: UncheckedModuleAttrs): void {
  const issue = moduleAttrIssue(attrs)
  if (issue === null) return
  throw new Error(i18n.t(issue === 'code' ? 'editor:module.codeTooLarge' : `editor:module.invalid.${issue}`))
}

/**
 * Returns the attributes of a module's fence. Null for one that a module node could not hold whole: it then stays in
 * the page as raw text.
 */
export function moduleAttrsFromFence(text: string): Partial<ModuleAttrs> | null {
  const attrs = parseModuleFence(text)?.attrs
  if (!attrs || unknownModuleAttrKeys(attrs).length > 0 || moduleAttrIssue(attrs) !== null) return null
  return { html: '', code: '', state: {}, texts: {}, ...attrs }
}

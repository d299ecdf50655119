// Typing or pasting "**words**" makes them bold. The framework's own rules also take the signs out of "2 * 3 * 4" and
// out of pasted code, where markdown sees no emphasis.

import { escapeForRegEx, type MarkConfig, markInputRule, markPasteRule, PasteRule } from '@tiptap/core'
import type { MarkType } from '@tiptap/pm/model'
import { EMPHASIS_SPELLINGS, type EmphasisName } from '../syntax/emphasis.ts'

export function emphasisRules(name: EmphasisName): Partial<MarkConfig> {
  const { delimiter } = EMPHASIS_SPELLINGS[name]
  const patterns = [...new Set([delimiter, delimiter.replaceAll('*', '_')])].map(delimitedWords)
  return {
    addInputRules() {
      return patterns.map((pattern) => markInputRule({ find: new RegExp(`${pattern}$`), type: this.type }))
    },
    addPasteRules() {
      // An underscore inside a name, as in "_private_name", closes nothing.
      return patterns.map((pattern) => pasteRule(new RegExp(`${pattern}(?!(?<=_)\\w)`, 'g'), this.type))
    },
  }
}

/** Returns a pattern for words between delimiters. No white space touches the delimiters from inside. */
function delimitedWords(delimiter: string): string {
  const signs = escapeForRegEx(delimiter)
  return `(?:^|\\s)(${signs}(?!\\s)([^${delimiter[0]}]+)(?<!\\s)${signs})`
}

function pasteRule(find: RegExp, type: MarkType): PasteRule {
  const rule = markPasteRule({ find, type })
  return new PasteRule({
    find,
    handler(paste) {
      const { doc, schema } = paste.state
      const closing = doc.resolve(paste.range.to).nodeBefore
      return closing && schema.marks.code?.isInSet(closing.marks) ? undefined : rule.handler(paste)
    },
  })
}

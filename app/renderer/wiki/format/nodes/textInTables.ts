// A table cell holds only lines of text in the page's file. So nothing that is typed there turns into a block: "+ 5"
// would become a list item, and be written as "- 5".

import { InputRule, type Node } from '@tiptap/core'
import { isInTable } from '@tiptap/pm/tables'

/** Returns the node without its input rules where the caret is in a table. */
export function keepTextInTables(node: Node): Node {
  return node.extend({
    addInputRules() {
      const rules: InputRule[] = this.parent?.() ?? []
      return rules.map(
        ({ find, handler, undoable }) =>
          new InputRule({ find, undoable, handler: (typed) => (isInTable(typed.state) ? null : handler(typed)) }),
      )
    },
  })
}

// A paragraph that is wrapped by hand holds plain line ends. When the editor reads a paragraph back from the page after
// a key, it would turn each of them into a hard break, and so change every line of the paragraph in the file.

import { Extension } from '@tiptap/core'
import { DOMParser, type ParseOptions } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'

export const KeepSoftBreaks = Extension.create({
  name: 'keepSoftBreaks',
  addProseMirrorPlugins() {
    const { schema, rules } = DOMParser.fromSchema(this.editor.schema)
    return [new Plugin({ props: { domParser: new LineKeepingParser(schema, rules) } })]
  },
})

/** Pasting goes through `parseSlice`, which stays as it is. */
class LineKeepingParser extends DOMParser {
  override parse(dom: Node, options: ParseOptions = {}) {
    return super.parse(dom, { ...options, preserveWhitespace: options.preserveWhitespace && 'full' })
  }
}

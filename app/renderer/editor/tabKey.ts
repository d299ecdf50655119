// Tab never surprises: it neither leads out of a list nor turns text into code.

import { type Editor, Extension } from '@tiptap/core'

/**
 * Tab in a list item that cannot be indented does nothing. The browser would move the focus to the next button, and the
 * user's next words with it.
 */
export const tabInList = Extension.create({
  name: 'tabInList',
  // The lists' own keys come first.
  priority: 10,
  addKeyboardShortcuts: () => ({
    Tab: ({ editor }) => editor.isActive('listItem') || editor.isActive('taskItem'),
  }),
})

/** Tab does nothing when the selection begins in code and ends below it: the code's own keys would make code of it all. */
export const tabBeyondCode = Extension.create({
  name: 'tabBeyondCode',
  priority: 1000,
  addKeyboardShortcuts: () => ({ Tab: selectsBeyondCode, 'Shift-Tab': selectsBeyondCode }),
})

function selectsBeyondCode({ editor }: { editor: Editor }): boolean {
  const { $from, $to } = editor.state.selection
  return $from.parent.type.name === 'codeBlock' && !$from.sameParent($to)
}

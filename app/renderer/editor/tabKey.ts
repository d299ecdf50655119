// Tab never surprises: it neither takes the user's next words out of the text nor turns text into code.

import { type Editor, Extension } from '@tiptap/core'

/**
 * Tab without a selection does nothing where no list, table or code uses it. The browser would move the focus to the
 * next button, and the user's next words with it. With selected words it does so, to the menu above them.
 */
export const tabInText = Extension.create({
  name: 'tabInText',
  // The keys of lists, tables and code come first.
  priority: 10,
  addKeyboardShortcuts: () => ({
    Tab: ({ editor }) => editor.state.selection.empty || editor.isActive('listItem') || editor.isActive('taskItem'),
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

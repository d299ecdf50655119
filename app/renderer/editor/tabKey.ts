// Tab never surprises: it neither takes the user's next words out of the text nor turns text into code.

import { type Editor, Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { isInTable } from '@tiptap/pm/tables'
import { focusTextMenu } from './menus/BubbleMenus.tsx'

/**
 * Tab and Shift+Tab do nothing where no list, table or code uses them. The browser would move the focus to a button or to
 * the page's title, and the user's next words with it. With selected words they lead to the menu above them.
 */
export const tabInText = Extension.create({
  name: 'tabInText',
  // The keys of lists, tables and code come first.
  priority: 10,
  addKeyboardShortcuts: () => ({
    // From a selected module, the browser leads on to its fields and buttons.
    Tab: ({ editor }) => !editor.isActive('interactiveModule') && leadToMenu({ editor }),
    'Shift-Tab': leadToMenu,
  }),
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        // Where a task's box or a button inside the text has the focus, the browser leads on: nobody could leave it.
        handleDOMEvents: { keydown: (view, { key, target }) => key === 'Tab' && target !== view.dom },
      },
    }),
  ],
})

function leadToMenu({ editor }: { editor: Editor }): true {
  const isUsed = editor.isActive('listItem') || editor.isActive('taskItem') || isInTable(editor.state)
  if (!isUsed) focusTextMenu(editor)
  return true
}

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

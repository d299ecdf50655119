// Tab in a list item that cannot be indented does nothing. The browser would move the focus to the next button, and the
// user's next words with it.

import { Extension } from '@tiptap/core'

export const tabKey = Extension.create({
  name: 'tabKey',
  // The lists' own keys come first.
  priority: 10,
  addKeyboardShortcuts: () => ({
    Tab: ({ editor }) => editor.isActive('listItem') || editor.isActive('taskItem'),
  }),
})

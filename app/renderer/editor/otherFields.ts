// Words that are dragged from a page into another field or page are copied. A move would need an undo in both places,
// and whoever forgets one of them loses the words.

import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

export const otherFields = Extension.create({
  name: 'otherFields',
  priority: 1000,
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: {
          // The browser deletes the words here when it drops them in another field.
          beforeinput: (_view, event) => event.inputType === 'deleteByDrag' && event.preventDefault(),
          // The editor's paste rules would delete what is selected in the page where the last drag began. They forget
          // that page when a drag ends.
          drop: () => void window.dispatchEvent(new Event('dragend')),
        },
      },
    }),
  ],
})

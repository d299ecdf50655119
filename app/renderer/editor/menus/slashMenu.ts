// Typing "/" at the start of a line or after a blank opens the menu of blocks to insert.

import { Extension } from '@tiptap/core'
import { type EditorState, PluginKey, type Transaction } from '@tiptap/pm/state'
import { isInTable } from '@tiptap/pm/tables'
import { findSuggestionMatch, Suggestion } from '@tiptap/suggestion'
import type { EditorKind } from '../editorProps.ts'
import { SlashMenuList } from './SlashMenuList.tsx'
import { filterSlashItems, type LocalizedSlashItem } from './slashItems.ts'
import { isSuggestionOpen, SUGGESTION_PRIORITY, suggestionMenu } from './suggestionMenu.ts'
import { linkSuggestionKey } from './wikiLinkSuggestion.ts'

const pluginKey = new PluginKey('slashMenu')

export function createSlashMenu(
  getKind: () => EditorKind,
  onActiveChange: (isOpen: boolean) => void,
  onCite: () => void,
): Extension {
  return Extension.create({
    name: 'slashMenu',
    priority: SUGGESTION_PRIORITY,
    addProseMirrorPlugins() {
      const { editor } = this
      const itemsFor = (query: string) =>
        filterSlashItems(query, getKind(), {
          inOrderedList: editor.isActive('orderedList'),
          inTable: isInTable(editor.state),
        })
      return [
        Suggestion<LocalizedSlashItem, LocalizedSlashItem>({
          editor,
          pluginKey,
          char: '/',
          allowedPrefixes: null,
          // While a word is composed, an input method may show its syllables apart: "bi a" for 表.
          findSuggestionMatch: (trigger) => findSuggestionMatch({ ...trigger, allowSpaces: editor.view.composing }),
          allow: ({ state, range }) =>
            slashAllowedAt(state, range.from) && !isSuggestionOpen(editor, linkSuggestionKey),
          shouldShow: ({ transaction, range }) =>
            isSuggestionOpen(editor, pluginKey) || typedAt(transaction, range.from),
          command({ range, props: item }) {
            editor.view.focus()
            const chain = editor.chain().deleteRange(range)
            item.steps?.(chain)
            chain.scrollIntoView().run()
            item.afterwards?.({ editor, onCite })
          },
          render: () => suggestionMenu({ editor, pluginKey, Menu: SlashMenuList, itemsFor, onActiveChange }),
        }),
      ]
    },
  })
}

/** Returns whether a "/" at `pos` may open the menu. An inline node before it, such as a link, counts as a blank. */
export function slashAllowedAt({ doc }: EditorState, pos: number): boolean {
  const { parent, parentOffset } = doc.resolve(pos)
  if (parent.type.spec.code) return false
  return parent.textBetween(Math.max(0, parentOffset - 1), parentOffset, ' ', ' ').trim() === ''
}

/**
 * Returns whether the user has just typed the "/". One that was there before, or came with a paste or an undo, opens
 * nothing.
 */
function typedAt(transaction: Transaction, pos: number): boolean {
  if (transaction.getMeta('uiEvent') || transaction.getMeta('history$')) return false
  return transaction.mapping.invert().mapResult(pos).deletedAfter
}

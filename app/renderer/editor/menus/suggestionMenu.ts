// The common part of the slash menu and the link suggestions: a list under the typed trigger that is walked with the
// arrow keys while the caret stays in the text.

import type { Editor } from '@tiptap/core'
import type { PluginKey } from '@tiptap/pm/state'
import { ReactRenderer } from '@tiptap/react'
import { exitSuggestion, type SuggestionOptions, type SuggestionProps } from '@tiptap/suggestion'
import type { ComponentType } from 'react'
import { isComposing } from '../../widgets/keyEvents.ts'
import type { CaretAnchor } from './CaretPopup.tsx'

/** The priority of the menus' keys: above those of lists and paragraphs, which want Enter too. */
export const SUGGESTION_PRIORITY = 500

export interface SuggestionMenuProps<Item> {
  items: readonly Item[]
  query: string
  active: number
  anchor: CaretAnchor
  onActive(index: number): void
  onPick(item: Item): void
}

interface SuggestionMenuOptions<Item> {
  editor: Editor
  pluginKey: PluginKey
  /** The menu's component. Its panel must carry `data-reference-suggestion`. */
  Menu: ComponentType<SuggestionMenuProps<Item>>
  /**
   * Returns the items. This is called directly, since the plug-in's own `items` comes late, and reports an empty list
   * first.
   */
  itemsFor(query: string): readonly Item[]
  onActiveChange(isOpen: boolean): void
}

type Renderer<Item> = ReturnType<NonNullable<SuggestionOptions<Item, Item>['render']>>

export function isSuggestionOpen(editor: Editor, pluginKey: PluginKey): boolean {
  return pluginKey.getState(editor.state)?.active === true
}

export function suggestionMenu<Item>(options: SuggestionMenuOptions<Item>): Renderer<Item> {
  const { editor, pluginKey, Menu, itemsFor, onActiveChange } = options
  let menu: ReactRenderer<unknown, SuggestionMenuProps<Item>> | null = null
  let listeners: AbortController | undefined

  const close = () => editor.isDestroyed || exitSuggestion(editor.view, pluginKey)
  const onActive = (active: number) => menu?.updateProps({ active })

  function propsOf({ query, command, clientRect }: SuggestionProps<Item, Item>): SuggestionMenuProps<Item> {
    let rect = new DOMRect()
    function getBoundingClientRect(): DOMRect {
      rect = (!editor.isDestroyed && clientRect?.()) || rect
      return rect
    }
    const anchor = { getBoundingClientRect, contextElement: editor.view.dom }
    return { items: itemsFor(query), query, active: 0, anchor, onActive, onPick: command }
  }

  return {
    onStart(suggestion) {
      menu = new ReactRenderer(Menu, { editor, props: propsOf(suggestion) })
      listeners = new AbortController()
      const { signal } = listeners
      const isInMenu = ({ target }: Event) => target instanceof Element && target.closest('[data-reference-suggestion]')
      document.addEventListener('pointerdown', (event) => isInMenu(event) || close(), { signal, capture: true })
      // The menu stays open when the whole window loses the focus: the user may be looking up a title.
      editor.view.dom.addEventListener('blur', () => document.hasFocus() && close(), { signal })
      onActiveChange(true)
    },

    onUpdate(suggestion) {
      // Each query is reported twice; the first report comes before the next key can.
      if (!suggestion.loading) return
      if (suggestion.query === menu?.props.query) menu.updateProps({ onPick: suggestion.command })
      else menu?.updateProps(propsOf(suggestion))
    },

    onKeyDown({ event }) {
      if (!menu || isComposing(event)) return false
      // The plug-in closes the menu; the same Escape must not close a tab as well.
      if (event.key === 'Escape') event.stopPropagation()
      const { items, active, onPick } = menu.props
      const item = items[active]
      if (item === undefined) return false
      if (event.key === 'Enter') onPick(item)
      else if (event.key === 'ArrowDown') onActive((active + 1) % items.length)
      else if (event.key === 'ArrowUp') onActive((active + items.length - 1) % items.length)
      else return false
      return true
    },

    onExit() {
      if (!menu) return
      listeners?.abort()
      menu.destroy()
      menu = null
      onActiveChange(false)
    },
  }
}

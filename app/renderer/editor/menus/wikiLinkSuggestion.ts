// Typing "[[" suggests sources and pages, and puts a link in the place of what was typed.

import { Extension } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { PluginKey } from '@tiptap/pm/state'
import { Suggestion } from '@tiptap/suggestion'
import type { EditorLibrary } from '../editorProps.ts'
import { wikiLinkAttrs } from '../insertWikiLink.ts'
import { LinkSuggestionMenu } from './LinkSuggestionMenu.tsx'
import { collectLinkCandidates, type LinkCandidate } from './linkCandidates.ts'
import { isSuggestionOpen, SUGGESTION_PRIORITY, suggestionMenu } from './suggestionMenu.ts'

/**
 * Watches the text before the caret for an unclosed `[[`, offers matching candidates in the shared
 * menu and puts a `wikiLink` node in the place of what was typed. `findLinkQuery` yields the range
 * and the query, `itemsFor` turns the query into candidates, and `command` gets the picked
 * candidate together with the range. The plug-in key joins the parts: through it the menu closes
 * the suggestion, and `shouldShow` learns whether it is open.
 */
export const LINK_TRIGGER = '[['
export const linkSuggestionKey = new PluginKey('wikiLinkSuggestion')

/**
 * Takes getters instead of values, so that each query sees the library and the paths as they are
 * at that moment.
 */
export function createWikiLinkSuggestion(
  getLibrary: () => EditorLibrary,
  onActiveChange: (isOpen: boolean) => void = () => {},
  getCurrentRel: () => string | null = () => null,
  getTopicRel: () => string | null = () => null,
): Extension {
  function itemsFor(query: string): LinkCandidate[] {
    const groups = collectLinkCandidates({
      ...getLibrary(),
      currentRel: getCurrentRel(),
      topicRel: getTopicRel(),
      query,
    })
    // The menu's active index counts through one flat list, so the groups are joined in their
    // order.
    return groups.flatMap(({ items }) => items)
  }

  return Extension.create({
    name: 'wikiLinkSuggestion',
    priority: SUGGESTION_PRIORITY,
    addProseMirrorPlugins() {
      const { editor } = this
      const pluginKey = linkSuggestionKey
      return [
        Suggestion<LinkCandidate, LinkCandidate>({
          editor,
          pluginKey,
          char: LINK_TRIGGER,
          allowSpaces: true,
          findSuggestionMatch: ({ $position }) => findLinkQuery($position),
          // A caret that only passes by an old "[[" opens nothing.
          shouldShow: ({ transaction }) => transaction.docChanged || isSuggestionOpen(editor, pluginKey),
          // The range begins at the `[[` itself, so the link replaces the trigger along with the
          // query.
          command: ({ range, props }) =>
            editor
              .chain()
              .focus()
              .insertContentAt(range, { type: 'wikiLink', attrs: linkAttrsOf(props) })
              .run(),
          render: () => suggestionMenu({ editor, pluginKey, Menu: LinkSuggestionMenu, itemsFor, onActiveChange }),
        }),
      ]
    },
  })
}

export function linkAttrsOf({ target, title }: LinkCandidate) {
  return wikiLinkAttrs(target, title)
}

/** Returns what was typed since the last "[[" before the caret; null after "]]" has closed it, and in code. */
function findLinkQuery({ nodeBefore, parent, pos }: ResolvedPos) {
  // Only the text node that ends at the caret is searched. A `[[` before a change of marks or an
  // inline node is not found.
  const before = nodeBefore?.text ?? ''
  const start = before.lastIndexOf(LINK_TRIGGER)
  if (start < 0 || parent.type.spec.code || nodeBefore?.marks.some(({ type }) => type.spec.code)) return null
  const text = before.slice(start)
  if (text.includes(']]')) return null
  // With "see [[Foo" at the start of a page's first paragraph the caret is at 10: `text` is
  // "[[Foo", the range runs from 5 to 10, and the query is "Foo".
  return { range: { from: pos - text.length, to: pos }, query: text.slice(LINK_TRIGGER.length), text }
}

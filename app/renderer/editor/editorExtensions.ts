// Everything that the page editor adds to the wiki's nodes and marks.

import type { AnyExtension } from '@tiptap/core'
import { Placeholder } from '@tiptap/extensions'
import { i18n } from '../i18n/index.ts'
import { citingTopicRel, libraryOf } from './editorLibrary.ts'
import type { LatestProps } from './editorProps.ts'
import { listTypeInputRules } from './menus/listTypeInputRules.ts'
import { createSlashMenu } from './menus/slashMenu.ts'
import { createWikiLinkSuggestion } from './menus/wikiLinkSuggestion.ts'
import { WIKI_EDITOR_VIEW_EXTENSIONS } from './nodes/nodeViews.ts'
import { splitBlockIds } from './nodes/splitBlockIds.ts'
import { typeBesideNode } from './nodes/typeBesideNode.ts'
import { typedAtoms } from './nodes/typedAtoms.ts'
import { otherFields } from './otherFields.ts'
import { caretAfterPaste } from './pastedForm.ts'
import { pastedPicture } from './pastedPicture.ts'
import { reviewLive } from './review/liveReview.ts'
import { reviewMarks } from './review/reviewDecorations.ts'
import { tabBeyondCode, tabInText } from './tabKey.ts'
import { blockCaret } from './tables/blockCaret.ts'
import { headerRow, tableKeys } from './tables/tableActions.ts'

/**
 * Callbacks to the owner of the editor, which are taken once, when the extensions are built.
 */
interface EditorRequests {
  /**
   * Receives the state of both menus taken together, and may get the same value twice in a row.
   */
  onSuggestingChange(isOpen: boolean): void
  openCitePicker(): void
}

/**
 * Builds the list once for an editor. The callbacks given to the menus and the placeholder read
 * their values when they run, so they see later props; `reviewMark` and `fragment` are read during
 * this call, and changing them afterwards does not alter the list.
 */
export function editorExtensions(
  latest: LatestProps,
  { onSuggestingChange, openCitePicker }: EditorRequests,
): AnyExtension[] {
  // One menu may open in the very step that closes the other: "Link to page" types "[[".
  const openMenus = new Set<string>()
  // Makes the reporter of one menu. If "link" opens before "slash" reports that it closed, the set
  // goes from {slash} to {slash, link} to {link}, and true is reported both times. A plain flag
  // would end as false with a menu still open.
  const reportFor = (menu: string) => (isOpen: boolean) => {
    // A set counts a menu once however often it reports being open, so a single close is enough to
    // remove it.
    if (isOpen) openMenus.add(menu)
    else openMenus.delete(menu)
    onSuggestingChange(openMenus.size > 0)
  }

  return [
    ...WIKI_EDITOR_VIEW_EXTENSIONS,
    createWikiLinkSuggestion(
      () => libraryOf(latest.current),
      reportFor('link'),
      () => latest.current.rel,
      () => citingTopicRel(latest.current),
    ),
    createSlashMenu(() => latest.current.kind ?? 'wiki', reportFor('slash'), openCitePicker),
    listTypeInputRules,
    splitBlockIds,
    typedAtoms,
    typeBesideNode,
    tableKeys,
    headerRow,
    blockCaret,
    tabInText,
    tabBeyondCode,
    caretAfterPaste,
    pastedPicture,
    otherFields,
    Placeholder.configure({ placeholder: () => i18n.t('editor:editor.placeholder') }),
    ...(latest.current.reviewMark ? [reviewMarks.configure({ mark: latest.current.reviewMark })] : []),
    ...(latest.current.fragment ? [] : [reviewLive]),
  ]
}

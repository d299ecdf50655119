// Tells the editor what it needs to know of the sources and pages around its own, at the moment it asks.

import { askAiAbout } from '../assistant/askAiAbout.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { titleOfRel } from '../wiki/paths.ts'
import { useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'
import type { EditorLibrary, WikiEditorProps } from './editorProps.ts'
import { topicRelOfPage } from './menus/linkCandidates.ts'

export function libraryOf({ library }: WikiEditorProps): EditorLibrary {
  return library ?? { books: useBookStore.getState().books, index: useWikiIndexStore.getState().index }
}

/** Returns the topic that a link or citation made on this page belongs to. */
export function citingTopicRel(props: WikiEditorProps): string | null {
  return props.getTopicRel?.() || topicRelOfPage(libraryOf(props).index, props.rel)
}

export function askAiAboutPage(text: string, props: WikiEditorProps): void {
  const title = libraryOf(props).index.byRel.get(props.rel)?.title ?? titleOfRel(props.rel)
  askAiAbout(text, { kind: 'page', title, path: props.rel })
}

// The actions for a selected passage: translate it, keep it as an excerpt, copy it, ask the assistant about it.

import { bookShortId } from '@quillmere/core/tools/shortIds.ts'
import { askAiAbout } from '../../assistant/askAiAbout.ts'
import { i18n } from '../../i18n/index.ts'
import type { Book } from '../../library/book.ts'
import type { TranslationBubbleState } from '../../library/useTranslationStore.ts'
import { useTranslationStore } from '../../library/useTranslationStore.ts'
import { isAgentAvailable } from '../../platform/index.ts'
import { useSaveExcerpt } from '../../wiki/pages/useSaveExcerpt.ts'
import { copyWithSource } from '../reference/copyWithSource.ts'
import { quotedText } from '../selection/quotedText.ts'
import { translateInBubble } from '../selection/translateInBubble.ts'

export interface SelectionActionsInput {
  book: Book | undefined
  bubble: TranslationBubbleState
  /** Marks a passage. Does nothing in readers that cannot do that. */
  addHighlight: (cfiRange: string) => void
}

export function useSelectionActions({ book, bubble, addHighlight }: SelectionActionsInput) {
  const { setBubble, closeBubble } = useTranslationStore.getState()
  const saveExcerpt = useSaveExcerpt()
  const translate = () => translateInBubble(i18n.t('reader:translation.noApiKey'))

  /** Saves the selection and marks it in the book. Returns the excerpt's block id, or null when nothing was saved. */
  async function keep(source: Book, translation?: string): Promise<string | null> {
    const text = quotedText(bubble)
    const position = bubble.cfiRange || undefined
    const saved = await saveExcerpt({ bookId: source.id, bookTitle: source.title, text, translation, position })
    if (saved && position) addHighlight(position)
    return saved?.blockId ?? null
  }

  /**
   * Returns whether the bubble still belongs to the selection of the action. When the action ends, it may belong to
   * another one.
   */
  function isStillShown(): boolean {
    const current = useTranslationStore.getState().bubble
    return current.selectedText === bubble.selectedText && current.cfiRange === bubble.cfiRange
  }

  function ask(source: Book): void {
    const quoted = { kind: 'book', title: source.title, short_id: bookShortId(source.id) } as const
    if (askAiAbout(quotedText(bubble), quoted)) closeBubble()
  }

  return {
    handleActionBarTranslate: translate,
    handleRetryTranslation: translate,
    async handleActionBarSave() {
      if (!book || !bubble.selectedText) return
      closeBubble() // a second press would save it twice
      await keep(book)
    },
    async handleActionBarCopy() {
      if (!book || !bubble.selectedText) return
      await copyWithSource(bubble, book.id)
      if (isStillShown()) closeBubble()
    },
    /** Undefined when there is no assistant. */
    handleActionBarAsk: isAgentAvailable() && book ? () => ask(book) : undefined,
    async handleSaveTranslation() {
      const savedId = book && bubble.result && (await keep(book, bubble.result.translation))
      if (savedId && isStillShown()) setBubble({ savedId })
    },
  }
}

// The actions for a selection all quote the same text. In a PDF it lacks the line ends and the page numbers that the
// selection holds.

import type { TranslationBubbleState } from '../../library/useTranslationStore.ts'

/** Returns the selected text as it is cited, kept, translated and asked about. */
export function quotedText({ selectedText, paragraphs }: Pick<TranslationBubbleState, 'selectedText' | 'paragraphs'>) {
  return paragraphs || selectedText
}

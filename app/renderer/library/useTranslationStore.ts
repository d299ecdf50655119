// What the readers share about translating: the selection bar and bubble of the open reader, the saved translations,
// and the key of the chat model.

import { create } from 'zustand'
import { getDeepseekApiKey, saveDeepseekApiKey } from './apiKeys.ts'
import {
  deleteTranslation,
  listBookTranslations,
  type NewTranslation,
  saveTranslation,
  type Translation,
} from './translations.ts'

export interface TranslationBubbleState {
  /** The source in which the selection was made. */
  bookId?: string
  visible: boolean
  showActionBar: boolean
  x: number
  y: number
  yBottom: number
  selectedText: string
  /** The text to quote, one line for each paragraph, where `selectedText` has other lines. */
  paragraphs?: string | undefined
  cfiRange: string
  contextSentence: string
  result: { translation: string; partOfSpeech: string; explanation: string; truncated?: boolean } | null
  loading: boolean
  error: string | null
  savedId: string | null
}

type BubbleSelection = Pick<
  TranslationBubbleState,
  'bookId' | 'x' | 'y' | 'yBottom' | 'selectedText' | 'paragraphs' | 'cfiRange' | 'contextSentence'
>

interface TranslationState {
  /** The translations of the books loaded so far, the newest of each book first. */
  allTranslations: readonly Translation[]
  bubble: TranslationBubbleState
  /** The key as last read or saved; empty before that. */
  apiKey: string
  loadBookTranslations(bookId: string): Promise<void>
  save(input: NewTranslation): Promise<Translation>
  remove(id: string): Promise<void>
  setBubble(patch: Partial<TranslationBubbleState>): void
  /** Opens the bar of actions for a new selection. */
  offerActions(selection: BubbleSelection): void
  closeBubble(): void
  loadApiKey(): Promise<void>
  /** Fails, and changes nothing, unless the key was stored. */
  setApiKey(key: string): Promise<void>
}

const CLOSED: TranslationBubbleState = {
  visible: false,
  showActionBar: false,
  x: 0,
  y: 0,
  yBottom: 0,
  selectedText: '',
  cfiRange: '',
  contextSentence: '',
  result: null,
  loading: false,
  error: null,
  savedId: null,
}

export const useTranslationStore = create<TranslationState>()((set) => ({
  allTranslations: [],
  bubble: CLOSED,
  apiKey: '',

  async loadBookTranslations(bookId) {
    const translations = await listBookTranslations(bookId)
    set(({ allTranslations }) => ({
      allTranslations: [...translations, ...allTranslations.filter((other) => other.bookId !== bookId)],
    }))
  },
  async save(input) {
    const translation = await saveTranslation(input)
    set(({ allTranslations }) => ({ allTranslations: [translation, ...allTranslations] }))
    return translation
  },
  async remove(id) {
    await deleteTranslation(id)
    set(({ allTranslations }) => ({ allTranslations: allTranslations.filter((other) => other.id !== id) }))
  },
  setBubble(patch) {
    set(({ bubble }) => ({ bubble: { ...bubble, ...patch } }))
  },
  offerActions(selection) {
    set({ bubble: { ...CLOSED, ...selection, showActionBar: true } })
  },
  closeBubble() {
    set({ bubble: CLOSED })
  },
  async loadApiKey() {
    const apiKey = await getDeepseekApiKey()
    if (apiKey) set({ apiKey })
  },
  async setApiKey(apiKey) {
    await saveDeepseekApiKey(apiKey)
    set({ apiKey })
  },
}))

// The types that the parts of the reader share: the position in the source, the selection, and the open source as its
// layouts see it.

import type { CSSProperties, Ref, RefObject } from 'react'
import type { Book, BookDetails } from '../library/book.ts'
import type { BookSource } from '../library/import/source.ts'
import type { ReaderPosition } from '../library/position.ts'
import type { ReaderSettings } from '../library/readerSettings.ts'
import type { TranslationBubbleState } from '../library/useTranslationStore.ts'

export interface FormatReaderProps {
  ref: Ref<NonEpubReaderHandle>
  book: Book
  settings: ReaderSettings
  onProgress: (position: ReaderPosition, percent: number) => void
  onSelect: (selection: ReaderSelection) => void
}

export type { ReaderPosition }

export interface EpubLocation {
  /** The start of the visible page as a CFI; empty when unknown. */
  cfi: string
  /** The part of the book that is read: a whole number from 0 to 100. */
  percentage: number
  /** The file of the book that is shown; empty when unknown. */
  href: string
  atStart: boolean
  atEnd: boolean
}

export interface ReaderSelection {
  /** The range in an EPUB; other readers give their own kind of position. */
  cfiRange: ReaderPosition
  selectedText: string
  /** The selected text with one line for each paragraph, when `selectedText` has the lines as they are printed. */
  paragraphs?: string
  contextSentence: string
  /** Pixels from the reader's own box: the middle, the top and the bottom of the selection. */
  x: number
  y: number
  yBottom: number
}

export type CoverPhase = 'show' | 'fade' | 'done'

/** The page or topic around the reader. */
export interface EmbeddedReader {
  focused: boolean
  onToggleFocus: () => void
  topicRel?: string | null | undefined
  onOpenTopic?: ((rel: string) => void) | undefined
}

/** The functions that the readers for PDFs and articles offer to their layout. */
export interface NonEpubReaderHandle {
  /** Shows the position. Resolves with whether it was found. */
  jumpTo(position: ReaderPosition): Promise<boolean>
}

export interface GlassStyles {
  glassIconStyle: CSSProperties
  glassBarStyle: CSSProperties
  resizeOverlay: ResizeOverlayStyle
}

export interface ResizeOverlayStyle {
  backdrop: string
  bg: string
  pillColor: string
  pillBg: string
  pillBorder: string
}

interface ShownSource {
  book: Book | undefined
  /** The cover and the contents; empty until they are read. */
  details: BookDetails
  bookMissing: boolean
  embedded: EmbeddedReader
  /** The file of an EPUB. Null for other formats, and when the file cannot be reached. */
  source: BookSource | null
}

/** The reading settings, and the panel in which the user changes them. */
export interface SettingsPanelState {
  readerSettings: ReaderSettings
  fontFamily: string
  fontSize: number
  handleFontFamily: (family: string) => void
  handleFontSize: (pixels: number) => void
  settingsOpen: boolean
  setSettingsOpen: (open: boolean) => void
  apiKeyDraft: string
  setApiKeyDraft: (key: string) => void
  proxyTokenDraft: string
  setProxyTokenDraft: (key: string) => void
  /** True if the keys could not be read: an empty draft then does not mean that there is no key. */
  areKeysUnreadable: boolean
  /** These two functions fail when the key was not stored. */
  handleSaveApiKey: () => Promise<void>
  handleSaveProxyToken: () => Promise<void>
}

interface ContentsPanelState {
  tocOpen: boolean
  setTocOpen: (open: boolean) => void
  /** The contents entry that the page belongs to. */
  activeHref: string | null
  chapterLabel: string
  displayToAnchor: (href: string) => Promise<void>
}

/** The pages of an EPUB. */
interface PagedBook {
  containerRef: RefObject<HTMLDivElement | null>
  ready: boolean
  error: string | null
  location: EpubLocation | null
  goNext: () => void
  goPrev: () => void
}

interface ReaderLook extends GlassStyles {
  themeBg: string
  themeFg: string
  coverPhase: CoverPhase
  isResizing: boolean
  readerAreaRef: RefObject<HTMLDivElement | null>
  contentAreaRef: RefObject<HTMLDivElement | null>
}

/** The controls that appear over the pages of a book with the pointer. */
interface PointerControls {
  navVisible: boolean
  showNav: () => void
  scheduleHide: () => void
  leftBtnVisible: boolean
  rightBtnVisible: boolean
  showLeftBtn: () => void
  hideLeftBtn: () => void
  showRightBtn: () => void
  hideRightBtn: () => void
}

/** The selected passage, and what the user can do with it. */
interface SelectedPassage {
  bubble: TranslationBubbleState
  handleSelected: (selection: ReaderSelection) => void
  handleActionBarTranslate: () => void
  handleActionBarSave: () => void
  handleActionBarCopy: () => void
  /** Undefined when there is no assistant. */
  handleActionBarAsk: (() => void) | undefined
  handleSaveTranslation: () => void
  handleRetryTranslation: () => void
  closeBubble: () => void
}

/** A PDF or an article. */
interface ScrolledSource {
  nonEpubReaderRef: RefObject<NonEpubReaderHandle | null>
  /** The last percent that the reader reported. */
  nonEpubProgress: number
  nonEpubCurPage: number
  handleNonEpubProgress: (position: ReaderPosition, percent: number) => void
}

export interface ReaderViewModel
  extends ShownSource,
    SettingsPanelState,
    ContentsPanelState,
    PagedBook,
    ReaderLook,
    PointerControls,
    SelectedPassage,
    ScrolledSource {}

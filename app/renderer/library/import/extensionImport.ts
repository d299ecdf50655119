// Imports pages that the browser extension has captured. A page that is in the library already is refreshed.

import { youtubeVideoId } from '@quillmere/core/youtube.ts'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { isDesktop, listen } from '../../platform/index.ts'
import { localizeArticleImages } from '../articles/articleImages.ts'
import type { Book } from '../book.ts'
import { findBookBySourceUrl, updateArticleContent } from '../libraryService.ts'
import { useBookStore } from '../useBookStore.ts'
import { pickParser } from './importBook.ts'
import { classifyImportError } from './importErrors.ts'
import type { CapturedSource, ExtensionPayload } from './source.ts'
import { cleanImportTitle } from './title.ts'

let isRegistered = false

/** Registers once, however often it is called. */
export async function registerExtensionImportListener(): Promise<void> {
  if (isRegistered || !isDesktop()) return
  isRegistered = true
  try {
    await listen('extension-import', ({ payload }) => {
      importFromExtension(payload).catch((error) => {
        console.error('[extensionImport] failed to save:', error)
        notifyFailure(payload, String(error))
      })
    })
  } catch (error) {
    isRegistered = false
    console.error('[extensionImport] failed to register listener:', error)
  }
}

export async function importFromExtension(value: unknown): Promise<'created' | 'updated' | 'ignored'> {
  const page = validateExtensionPayload(value)
  if (!page) {
    console.warn('[extensionImport] invalid payload (missing url, or missing html for a regular page), ignored:', value)
    return 'ignored'
  }
  const source: CapturedSource = { type: 'extension', path: page.url, extensionPayload: page }
  const book = await findBookBySourceUrl(page.url)
  return book ? refresh(book, source) : create(source)
}

/** The page of a video may come without HTML. */
export function validateExtensionPayload(value: unknown): ExtensionPayload | null {
  const { url, title, html, siteName, capturedAt } = Object(value) as Record<string, unknown>
  const text = (field: unknown) => (typeof field === 'string' ? field : '')
  const address = text(url).trim()
  if (!address || (!text(html).trim() && !youtubeVideoId(address))) return null
  return {
    url: address,
    title: text(title),
    html: text(html),
    siteName: typeof siteName === 'string' ? siteName : undefined,
    capturedAt: typeof capturedAt === 'number' ? capturedAt : undefined,
  }
}

async function create(source: CapturedSource): Promise<'created' | 'ignored'> {
  const [result] = await useBookStore.getState().importBooks([source])
  if (!result?.book) {
    console.error('[extensionImport] import failed:', result?.error, result?.errorMessage)
    // A page that was saved twice at the same moment is in the library all the same.
    if (result?.error !== 'DUPLICATE') notifyFailure(source.extensionPayload, result?.errorMessage ?? '')
    return 'ignored'
  }
  console.log('[extensionImport] created', result.book.title)
  void localizeArticleImages(result.book.id, source.path)
  return 'created'
}

async function refresh(book: Book, source: CapturedSource): Promise<'updated' | 'ignored'> {
  if (book.format !== 'article') {
    console.warn('[extensionImport] the library has this address as a recording, ignored:', source.path)
    return 'ignored'
  }
  const { updateBookMeta, patchBook } = useBookStore.getState()
  const parsed = await pickParser(source).quickParse(source)
  const title = cleanImportTitle(parsed.title || book.title)
  if (parsed.rawText) {
    await updateArticleContent(book.id, title, parsed.rawText)
    patchBook(book.id, { title })
    void localizeArticleImages(book.id, source.path)
  } else {
    // The page of a video has come without its text this time: the stored text stays.
    await updateBookMeta(book.id, { title })
  }
  console.log('[extensionImport] updated', title, '(re-saved same URL)')
  return 'updated'
}

/** The browser extension has already reported the page as saved, so the user must learn of the failure here. */
function notifyFailure({ title, url }: Pick<ExtensionPayload, 'title' | 'url'>, message: string): void {
  const reason = classifyImportError(message, i18n.t('import:chat.importError'))
  toast.error(i18n.t('import:chat.done.failed', { title: title.trim() || url, reason }))
}

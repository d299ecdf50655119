// What a card shows of its topic's sources: their records, and small pictures of their covers.

import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { useEffect, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { type Book, booksById } from '../../../library/book.ts'
import { getBookCover } from '../../../library/libraryService.ts'
import { useBookStore } from '../../../library/useBookStore.ts'
import type { WikiPageEntry } from '../../../wiki/wikiIndex.ts'

/** Twice the width of a sheet, for dense screens. */
const THUMBNAIL_PX = 240

/** Returns the topic's sources that are still in the library, in the topic's order. */
export function useTopicSources({ bookIds }: WikiPageEntry): Book[] {
  return useBookStore(useShallow(({ books }) => bookIds.flatMap((id) => booksById(books).get(id) ?? [])))
}

/** The thumbnails by source id. A cover may have megabytes, so it is read and decoded only once. */
const thumbnails = new Map<string, string | null>()
const inTurn = serialQueue()

/** Returns undefined until the cover is known, and null for a source without a cover that can be shown. */
export function useCoverThumbnail(bookId: string | undefined): string | null | undefined {
  const [, setLoadedId] = useState<string>()
  useEffect(() => {
    if (bookId === undefined) return
    if (thumbnails.has(bookId)) return setLoadedId(bookId)
    let isShown = true
    // When the card was only scrolled past, it is gone by now and its cover is not read.
    inTurn(() => (isShown ? getBookCover(bookId) : undefined))
      .then((cover) => cover && thumbnailOf(cover))
      .catch(() => null)
      .then((thumbnail) => {
        if (thumbnail !== undefined) thumbnails.set(bookId, thumbnail)
        if (isShown) setLoadedId(bookId)
      })
    return () => {
      isShown = false
    }
  }, [bookId])
  return bookId === undefined ? null : thumbnails.get(bookId)
}

/** Uses a blob, which the browser decodes on another thread; decoding in an image element would hold up scrolling. */
async function thumbnailOf(cover: string): Promise<string> {
  const text = atob(cover.slice(cover.indexOf(',') + 1))
  const bytes = new Uint8Array(text.length)
  for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at)
  const bitmap = await createImageBitmap(new Blob([bytes]), { resizeWidth: THUMBNAIL_PX, resizeQuality: 'medium' })
  // Only the top of the cover is visible: the rest is inside the folder.
  const canvas = new OffscreenCanvas(bitmap.width, Math.min(bitmap.width, bitmap.height))
  const context = canvas.getContext('2d', { willReadFrequently: true }) as OffscreenCanvasRenderingContext2D
  // JPEG is by far the quickest to write, but has no transparency: without this, transparent parts would be black.
  context.fillStyle = 'white'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(bitmap, 0, 0)
  bitmap.close()
  return URL.createObjectURL(await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 }))
}

// Reads the text of an article and makes it HTML that is safe to show.

import { isTextFile } from '@quillmere/core/textFile.ts'
import { useEffect, useMemo, useState } from 'react'
import { hasRemoteImages, localizeArticleImages } from '../../library/articles/articleImages.ts'
import { getContentRawText, toShownHtml } from '../../library/articles/contentRaw.ts'
import { textToArticleHtml } from '../../library/articles/plainText.ts'
import type { Book } from '../../library/book.ts'

/**
 * Returns the HTML of the stored text, unless another is given. Returns null until the text is read; one that cannot be
 * read counts as empty.
 */
export function useArticleHtml({ id, filePath, sourceUrl }: Book, given: string | undefined): string | null {
  const [read, setRead] = useState<{ id: string; text: string } | null>(null)
  const isStored = given === undefined
  const isPlain = isStored && isTextFile({ filePath, sourceUrl })
  useEffect(() => {
    if (!isStored) return
    let isWanted = true
    getContentRawText(id)
      .catch(() => '')
      .then((text) => isWanted && setRead({ id, text }))
    return () => {
      isWanted = false
    }
  }, [id, isStored])
  const text = given ?? (read?.id === id ? read.text : undefined)

  // The pictures are copied once the text is there, and the copies are shown when the article is opened again.
  useEffect(() => {
    if (isStored && !isPlain && text && hasRemoteImages(text)) void localizeArticleImages(id, sourceUrl)
  }, [isStored, isPlain, text, id, sourceUrl])

  return useMemo(() => {
    if (text === undefined) return null
    return toShownHtml(isPlain ? textToArticleHtml(text, { keepsLines: true }) : text)
  }, [text, isPlain])
}

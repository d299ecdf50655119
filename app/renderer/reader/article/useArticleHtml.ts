// What an article says, ready to be put on the screen.

import { useEffect, useMemo, useState } from 'react'
import { hasRemoteImages, localizeArticleImages } from '../../library/articles/articleImages.ts'
import { getContentRawText, toShownHtml } from '../../library/articles/contentRaw.ts'
import { textToArticleHtml } from '../../library/articles/plainText.ts'
import type { Book } from '../../library/book.ts'

/** Earlier versions stored a text file as it was, whatever "<" it holds. Now such a file is stored as this. */
const TEXT_AS_HTML = /^(?:<(p|h3)>[^<]*<\/\1>)+$/

/** Takes the stored text unless another is given. Null until it is read; what cannot be read counts as empty. */
export function useArticleHtml({ id, filePath, sourceUrl }: Book, given: string | undefined): string | null {
  const [read, setRead] = useState<{ id: string; text: string } | null>(null)
  const isStored = given === undefined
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

  // Once the text can be read. The next opening shows the pictures that are then kept here.
  useEffect(() => {
    if (isStored && text && hasRemoteImages(text)) void localizeArticleImages(id, sourceUrl)
  }, [isStored, text, id, sourceUrl])

  const isTextFile = !sourceUrl && /\.txt$/i.test(filePath)
  return useMemo(() => {
    if (text === undefined) return null
    return toShownHtml(isTextFile && !TEXT_AS_HTML.test(text) ? textToArticleHtml(text) : text)
  }, [text, isTextFile])
}

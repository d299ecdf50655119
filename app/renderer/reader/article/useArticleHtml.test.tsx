/*
 * Renders the hook in a tiny component, with the text in a test library, and checks both the HTML
 * it returns and whether it asks for the pictures to be copied.
 */
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { localizeArticleImages } from '../../library/articles/articleImages.ts'
import type { Book } from '../../library/book.ts'
import { updateArticleContent } from '../../library/libraryService.ts'
import { resetLibrary } from '../../library/testing/testLibrary.ts'
import { useArticleHtml } from './useArticleHtml.ts'

// Only the copying is replaced. The check for remote pictures stays real, so the hook itself
// decides whether to copy.
vi.mock(import('../../library/articles/articleImages.ts'), async (original) => ({
  ...(await original()),
  localizeArticleImages: vi.fn(),
}))

function Article({ book }: { book: Book }) {
  // The HTML is returned as a plain string, which React shows as text, so textContent holds the
  // markup itself.
  return useArticleHtml(book, undefined)
}

test.each([
  ['/notes/a.txt', 'a<b and <img src="https://a.org/1.png">', '<p>a&lt;b and &lt;img', 0],
  ['/notes/a.TXT', '<p>Tags</p>', '<p>&lt;p&gt;Tags', 0],
  ['https://a.org/1', '<p>A lake</p><img src="https://a.org/1.png">', '<p>A lake</p><img', 1],
])('only a web page has markup and pictures to copy: %s', async (filePath, stored, shown, fetches) => {
  vi.mocked(localizeArticleImages).mockClear()
  await resetLibrary([{ id: 'a', format: 'article' }])
  await updateArticleContent('a', 'A', stored)
  const element = document.createElement('div')
  const root = createRoot(element)
  root.render(<Article book={{ id: 'a', filePath } as Book} />)
  await expect.poll(() => element.textContent).toContain(shown)
  root.unmount()
  expect(localizeArticleImages).toHaveBeenCalledTimes(fetches)
})

/*
 * Runs findDirections on small articles and compares the elements that end up with a direction,
 * the article first and the rest in document order, with a written list.
 */
import { expect, test } from 'vitest'
import { findDirections } from './directions.ts'

const LAKE = 'البحيرة عميقة'

// In the fourth case, the first paragraph has 12 Latin and 12 Arabic letters: a share of 0.5 is
// not above 0.5, so it is ltr.
test.each([
  ['<p>Lakes</p><ul><li>湖</li></ul>', ''],
  [`<h1>${LAKE}</h1><p>2026</p><p>Lakes freeze.</p>`, 'article rtl, h1 rtl, p ltr'],
  [
    `<blockquote><p>${LAKE}</p></blockquote><ol><li>${LAKE}</li><li>Ice</li></ol><table><tr><td>${LAKE}</td></tr></table>`,
    'article rtl, blockquote rtl, p rtl, ol rtl, table rtl',
  ],
  [
    `<p>Lakes are deep: ${LAKE}</p><p>${LAKE}</p><p>${'Lakes freeze. '.repeat(9)}</p>`,
    'article ltr, p ltr, p rtl, p ltr',
  ],
  [`<p>TypeScript وJavaScript وWebAssembly</p><p>${LAKE.repeat(9)}</p>`, 'article rtl, p rtl, p rtl'],
  [`<div dir="rtl"><p>Lakes</p></div><p>${LAKE}</p>`, 'article rtl, div rtl, p rtl'],
])('each block of %s runs in its own direction', (html, expected) => {
  const article = document.createElement('article')
  article.innerHTML = html
  findDirections(article)
  const blocks = [article, ...article.querySelectorAll<HTMLElement>('[dir]')].filter(({ dir }) => dir)
  expect(blocks.map(({ localName, dir }) => `${localName} ${dir}`).join(', ')).toBe(expected)
})

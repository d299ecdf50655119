/*
 * Renders wiki markdown into an element and checks the names, tooltips, opened targets and text
 * that come out. `show` does the rendering for the tests and returns the element together with a
 * log that both open callbacks push to, so a click is checked by the arguments it logged. The
 * language is set to English beforehand because the expected tooltips are English sentences. The
 * book store outlives a single test, so the test that fills it in puts `loaded` back afterwards.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { toast } from 'sonner'
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { i18n } from '../../../i18n/index.ts'
import { useBookStore } from '../../../library/useBookStore.ts'
import { buildTitleIndex } from '../../../wiki/links.ts'
import { testIndex } from '../../../wiki/testing/testIndex.ts'
import { WikiMarkdownPreview } from './WikiMarkdownPreview.tsx'

/**
 * The last name has an unpaired ")", which would end a markdown link too early if it went into the
 * address unencoded.
 */
const names = buildTitleIndex(testIndex('questions/Topic A.md', 'concepts/Entropy.md', 'concepts/熵 1).md'))

beforeAll(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  await i18n.changeLanguage('en')
})

/**
 * The element is never attached to the document. Clicks still work, since React listens on the
 * root's own container.
 */
function show(body: string) {
  const element = document.createElement('div')
  const root = createRoot(element)
  const opened: unknown[] = []
  // Leaves out absent arguments, so a book opened without a position is logged as ['abc'].
  const open = (...args: unknown[]) => opened.push(args.filter(Boolean))
  act(() =>
    root.render(<WikiMarkdownPreview body={body} rel="输出/A.md" names={names} onOpenPage={open} onOpenBook={open} />),
  )
  onTestFinished(() => act(() => root.unmount()))
  return { element, opened }
}

// Block citations and feed citations are numbered apart: in the sixth case the first block
// citation and the feed item are both 1, and the second block citation is 2 although it has an
// alias.
test.each([
  ['[[Topic A]]', ['Topic A: questions/Topic A.md'], [['questions/Topic A.md']]],
  ['[[熵 1)|a [b]]]', ['a [b]: concepts/熵 1).md'], [['concepts/熵 1).md']]],
  ['| [[Entropy\\|it]] |\n|---|', ['it: concepts/Entropy.md'], [['concepts/Entropy.md']]],
  ['[it](../concepts/Entropy.md#top)', ['it: concepts/Entropy.md'], [['concepts/Entropy.md']]],
  ['[[Nothing]] [[feed:1|item]]', ["Nothing: This page doesn't exist yet", "item: This page doesn't exist yet"], []],
  [
    '[[Topic A#^k3x9aa]][[feed:f1]][[Gone#^k3x9aa|alias]]',
    ['1: questions/Topic A.md', '1: Feed item', "2: Source page doesn't exist"],
    [['questions/Topic A.md', { blockId: 'k3x9aa' }]],
  ],
  [
    '[[book:abc?pos=epubcfi(%2F6%2F4)]] [[book:abc|the book]]',
    [': Source · Go to source', 'the book: Read the book'],
    [['abc', { position: 'epubcfi(/6/4)' }], ['abc']],
  ],
  ['`[[Entropy]]`\n\n````\n```\n[[Entropy]]\n````', [], []],
])('each link in %j shows its name and tooltip, and opens its target', (body, links, opens) => {
  const { element, opened } = show(body)
  // Dead links are spans, so they are found by their class.
  const shown = [...element.querySelectorAll<HTMLElement>('a, button, .page-link')]
  expect(shown.map((link) => `${link.textContent}: ${link.title || link.ariaLabel}`)).toEqual(links)
  for (const link of shown) act(() => link.click())
  expect(opened).toEqual(opens)
})

test('links to a source that the library lacks look dead and open nothing', () => {
  useBookStore.setState({ books: [], loaded: true })
  onTestFinished(() => useBookStore.setState({ loaded: false }))
  const { element, opened } = show('[[book:gone]] [[book:gone|Walden]]')
  const links = [...element.querySelectorAll<HTMLElement>('[aria-disabled=true]')]
  expect(links.map((link) => link.ariaLabel ?? link.title)).toEqual(['Book is unavailable', 'Book is unavailable'])
  for (const link of links) act(() => link.click())
  // Sonner keeps its toasts in one shared list, so a toast left by an earlier test would be
  // counted here too.
  expect([opened, toast.getToasts().length]).toEqual([[], 1])
})

test.each([
  ['a block id is hidden, except in a quote', 'a ^k3x9aa\n\n- b ^k3x9ab\n\n> c ^k3x9ac', 'a b c ^k3x9ac'],
  ['colons before words are text', 'note:this[x] at 10:30\n\n::leaf{a=1}', 'note:this[x] at 10:30 ::leaf{a=1}'],
  ['an unknown container shows its content', ':::warning\ninside\n:::', 'inside'],
  ['emphasis ends after Chinese punctuation', '**重点。**然后', '重点。然后'],
  [
    'a module is shown by its title',
    '```quillmere-module {"title":" Clock "}\n<p>code</p>\n```',
    'Custom module: Clock',
  ],
  ['a module with a broken first line is shown without one', '```quillmere-module {\n```', 'Custom module'],
])('%s', (_name, body, text) => {
  expect(show(body).element.textContent.replace(/\s+/g, ' ').trim()).toBe(text)
})

test('containers get their looks, and formulas are typeset', () => {
  const { element } = show('::::grid{cols=9}\n:::card\n$x^2$ and $\\broken{$\n:::\n::::')
  // Nine columns are asked for and four are expected. The broken formula must not keep its
  // neighbour from being typeset.
  expect(element.querySelector('[data-cols="4"] > .page-container[data-wiki-block=card] .katex')).not.toBeNull()
})

test('a picture that the page itself holds is shown, and one from the web waits for a click', () => {
  const { element } = show('![](data:image/png;base64,AA==) ![](https://a.test/x.png)')
  expect([...element.querySelectorAll('img')].map(({ src }) => src)).toEqual(['data:image/png;base64,AA=='])
  expect(element.textContent.trim()).toBe('Show pictures from a.test')
})

test('HTML and unsafe addresses stay inert', () => {
  const { element } = show(
    '<img src=x onerror=alert(1)> <script>alert(1)</script> [a](javascript:alert(1)) [b](https://b.example/)',
  )
  expect(element.querySelector('img, script')).toBeNull()
  // The first link keeps its element but has no `href`: its address is emptied by the URL
  // transform, and `Link` then leaves the attribute out.
  expect([...element.querySelectorAll('a')].map((link) => link.getAttribute('href'))).toEqual([
    null,
    'https://b.example/',
  ])
})

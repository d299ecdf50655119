/*
 * Pins down the wiki's markdown dialect by feeding short texts to its pure functions: leading
 * titles, links, ":::" containers with their attributes, and local addresses. Most cases are
 * tables of input and expected output. The excerpt test is the exception, as it sends a page path
 * through formatting, block matching, parsing and link extraction in turn. No state is shared, so
 * the tests can run in any order.
 */
import { expect, test } from 'vitest'
import { normalizeLeadingTitle, wikiLinkRegExp } from '../wikiMarkup.ts'
import { gridColumnCount, matchColonBlock, parseContainer } from './containers.ts'
import { formatDirectiveAttrs, parseDirectiveAttrs } from './directiveAttrs.ts'
import { normalizeLeadingTitleDoc } from './leadingTitleDoc.ts'
import { resolveLocalHref } from './localHref.ts'
import { extractLinkTargets } from './pageLinks.ts'
import { feedItemIdOfLink, parseWikiLinkInner, percentDecoded } from './wikiLinks.ts'

// Only a first heading that equals the title, apart from case, spacing and closing hashes, is
// removed, together with the blank lines after it. Another level 1 heading, or one with a block
// id, drops to level 2. Four spaces of indent make code, and a hash without a space makes no
// heading.
test.each([
  ['\n#  my   PAGE ##\r\n \r\n\r\nText', '\nText', 'removed'],
  ['# My page', '', 'removed'],
  [' # Other\n# My page', ' ## Other\n# My page', 'demoted'],
  ['# My page ^abc123\n', '## My page ^abc123\n', 'demoted'],
  ['#My page', '#My page', 'none'],
  ['    # My page', '    # My page', 'none'],
  [' \n', ' \n', 'none'],
])('the text %j of the page "My page" becomes %j', (text, body, change) => {
  expect(normalizeLeadingTitle(text, 'My page')).toEqual({ body, change })
})

test('the heading that repeats the title is removed from a stored document, unless it has a block id', () => {
  const titled = (attrs: object) => ({
    type: 'doc',
    content: [{ type: 'heading', attrs: { level: 1, ...attrs }, content: [{ type: 'text', text: 'my page' }] }],
  })
  // Removing the only block leaves an empty paragraph in its place, not an empty document.
  expect(normalizeLeadingTitleDoc(titled({}), 'My page').doc.content).toEqual([{ type: 'paragraph' }])
  expect(normalizeLeadingTitleDoc(titled({ blockId: 'abc123' }), 'My page')).toEqual({
    doc: titled({ level: 2, blockId: 'abc123' }),
    change: 'demoted',
  })
})

test('the text of a link may contain one level of brackets, but no line break', () => {
  const links = '[[a [b] c]] [[x\ny]] [[]] [[d|e]]'.matchAll(wikiLinkRegExp())
  expect([...links].map(([, inner]) => inner)).toEqual(['a [b] c', 'd|e'])
})

test.each([
  ['Some Page#^abc123| see | here ', 'Some Page', 'see | here', 'abc123'],
  ['Some Page#^ab', 'Some Page', null, null],
  ['C# basics', 'C# basics', null, null],
  ['Page\\|in a cell', 'Page', 'in a cell', null],
])('the link [[%s]] has the target "%s", the alias %j and the block id %j', (inner, target, alias, blockId) => {
  expect(parseWikiLinkInner(inner)).toEqual({ target, alias, blockId })
})

test('only a plain id counts as the citation of a feed item', () => {
  expect(['feed: a1', 'feed:', 'feed:a b', 'feed:a#b'].map(feedItemIdOfLink)).toEqual(['a1', null, null, null])
})

test('nested containers are closed in order, whatever their number of colons', () => {
  // The depth runs 1, 2, 1, 2, 1, 0 over these lines, so the four colons in the middle close only
  // the first card. The ":::" after the block is not reached.
  const grid = '::::grid{cols=3}\n:::card\na\n::::\n:::card\nb\n:::\n:::'
  expect(matchColonBlock(`${grid}\nafter\n:::`)).toBe(grid)
  expect(parseContainer(grid)).toMatchObject({ fence: '::::', name: 'grid', attrsRaw: '{cols=3}' })
  expect([':::note\nnever closed', '::: note\n:::'].map(matchColonBlock)).toEqual([null, null])
  expect(parseContainer(`:::note{a=it's b="}\n:::`)?.attrsRaw).toBe(`{a=it's b="}`)
  expect([':::Card\n:::', ':::note{a=b} more\n:::'].map(parseContainer)).toEqual([null, null])
  // Numbers are cut to whole ones and held between 1 and 4, so 0 gives 1 and 9 gives 4. Text
  // without a number gives the default of 2.
  expect(['0', '9', ' 3.7', 'x', undefined].map(gridColumnCount)).toEqual([1, 4, 3, 2, 2])
})

test.each(['Sets {a, b}', "It's }", "'{'", 'The "big" {one}', `"It's" 100%`, 'two\nlines', 'a\\b', '{}}"', 'R&D = x'])(
  'an excerpt of the page %j names that page',
  (title) => {
    const source = `concepts/${title}.md`
    const block = `:::excerpt${formatDirectiveAttrs({ src: source, block: 'abc123' })}\nQuoted\n:::`
    const { attrsRaw = '' } = parseContainer(matchColonBlock(block) ?? '') ?? {}
    const { src = '', ...others } = parseDirectiveAttrs(attrsRaw)
    // A path with a double quote and an apostrophe, or with a line break, comes back
    // percent-encoded; the others come back as written. Hence either form may match.
    expect([src, percentDecoded(src)]).toContain(source)
    expect(others).toEqual({ block: 'abc123' })
    expect(extractLinkTargets(block)).toEqual([src])
  },
)

// Paths count from the page's folder, here "concepts", and a leading slash means the wiki's root.
// Climbing above the root is invalid, and so is ending at the root itself.
test.each([
  ['../a.png', { kind: 'local', rel: 'a.png' }],
  ['./b//c.md', { kind: 'local', rel: 'concepts/b/c.md' }],
  ['/assets/a.png', { kind: 'local', rel: 'assets/a.png' }],
  ['../../a.png', { kind: 'invalid' }],
  ['..', { kind: 'invalid' }],
  ['//host/x.png', { kind: 'external' }],
  [' HTTPS://host', { kind: 'external' }],
])('the address %j on a concept page leads to %j', (href, resolved) => {
  expect(resolveLocalHref(href, 'concepts/x.md')).toEqual(resolved)
})

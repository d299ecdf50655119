/*
 * Checks the limits of a module's attributes, the scan of its HTML source and the decoding of
 * character references. The scan relies on that decoding to recognise a disguised address. Invalid
 * input is reported as a result and not thrown, so the tests compare return values.
 */
import { expect, test } from 'vitest'
import { checkModuleHtml, decodeEntities, isModuleJsonObject, moduleAttrIssue } from './wikiModuleSpec.ts'

/**
 * The frame {"a":""} takes 8 bytes, so stateOf(65536) holds 65528 letters and is exactly 65536
 * bytes as JSON.
 */
const stateOf = (bytes: number) => ({ a: 'x'.repeat(bytes - '{"a":""}'.length) })

// Titles are limited in UTF-16 units: 60 emoji make 120. Sources are limited in bytes: 200,000
// times 字 is 600,000 bytes, above 524,288.
test.each([
  ['nothing', {}, null],
  [
    'everything at its limit',
    { title: '😀'.repeat(60), code: 'x'.repeat(524288), state: stateOf(65536), width: 25 },
    null,
  ],
  ['the version before all else', { version: 2, width: 0 }, 'version'],
  ['an unknown format', { format: 'vue' }, 'format'],
  ['the other format’s source', { format: 'html', code: 'x'.repeat(524289) }, 'code'],
  ['bytes, not characters', { html: '字'.repeat(200_000) }, 'html'],
  ['a long title', { title: '字'.repeat(121) }, 'title'],
  ['a state one byte too long', { state: stateOf(65537) }, 'state'],
  ['null as state', { state: null }, 'state'],
  ['NaN deep in the state', { state: { a: [{ b: Number.NaN }] } }, 'state'],
  ['a date in the state', { state: { a: new Date(0) } }, 'state'],
  ['a missing value in the state', { state: { a: undefined } }, 'state'],
  ['a number as text', { texts: { a: 1 } }, 'texts'],
  ['an unknown layout', { layout: 'centre' }, 'layout'],
  ['a width as text', { width: '50' }, 'width'],
  ['a width above 100', { width: 100.5 }, 'width'],
])('the attributes of a module are checked: %s', (_name, attrs, issue) => {
  expect(moduleAttrIssue(attrs)).toBe(issue)
})

test('a small value that would become huge as JSON is refused', () => {
  let doubled: unknown[] = []
  // Each round refers to the same array twice, so 60 small arrays would be written out as about
  // 2^60. The check must stop while it converts, not measure the finished text.
  for (let depth = 0; depth < 60; depth++) doubled = [doubled, doubled]
  const circle: Record<string, unknown> = {}
  circle.self = circle
  expect([isModuleJsonObject({ doubled }), isModuleJsonObject(circle)]).toEqual([false, false])
})

// The number is the offset of the tag for a script, but of the attribute for a handler or address:
// "<style></style>" has 15 characters, so OnClick begins at 18.
test.each([
  ['<script>a < b</script><script type="application/json">{}</script>', null],
  ['<!-- <img onerror=x> --><style><a onclick=x></style><textarea><b onload=y></TEXTAREA >', null],
  ['<p title="> <a onclick=x>">1 < 2</p>', null],
  ['a<script type=module>', ['external-script', 1]],
  ['<SCRIPT type="application/json" SRC=a>', ['external-script', 0]],
  ['<style></style><p\nOnClick = "x">', ['inline-handler', 18]],
  ['<img/onerror=x>', ['inline-handler', 5]],
  ['<a href="  JavaScript:x">', ['inline-handler', 3]],
  ["<a href='&#106avascript&COLON;x'>", ['inline-handler', 3]],
])('the check of the HTML source %j finds %j', (html, expected) => {
  const problem = checkModuleHtml(html)
  expect(problem && [problem.kind, problem.offset]).toEqual(expected)
})

test('the report of a problem has the size of the source or the beginning of the tag', () => {
  const tag = `<p onclick="${'x'.repeat(200)}">`
  expect(checkModuleHtml(tag)?.detail).toBe(tag.slice(0, 120))
  expect(checkModuleHtml('字'.repeat(200_000))).toEqual({ kind: 'too-large', offset: 0, detail: '600000' })
})

// A number that is too large is cut to the last code point, since String.fromCodePoint would
// throw. An unknown name stays as written.
test('references beyond Unicode and unknown names do not break the decoding', () => {
  expect(decodeEntities('&#X41;&#99999999999;&constructor;&amp')).toBe('A\u{10ffff}&constructor;&')
})

/*
 * Feeds HTML to `sanitizeArticleHtml` and compares what comes back: harmless markup must return
 * letter for letter, pictures and styles in one exact form, and hostile markup with nothing
 * outside a short list of names. The style and injection tests parse the result once more, as a
 * page does when it shows it, because a second parse can yield other elements than the sanitiser
 * saw. They need a DOM with a global `document`.
 */
import { expect, test } from 'vitest'
import { sanitizeArticleHtml } from './sanitizeArticleHtml.ts'

// Each text is written as the browser serialises it, for example with `tbody` and `&lt;`. The
// parser would add a missing `tbody`, and the comparison would fail.
test.each([
  [
    'headings, lists and links',
    '<h2>On <em>light</em></h2><ol start="3"><li><a href="https://a.org/1">a</a></li></ol>',
  ],
  ['tables', '<table><tbody><tr><td colspan="2">1</td></tr></tbody></table>'],
  ['code', '<pre><code>if (a &lt; b) {\n  return\n}</code></pre>'],
  ['formulas', '<p><math display="block"><msup><mi>x</mi><mn>2</mn></msup></math></p>'],
  ['TeX', '<p>\\(a &lt; b\\) and $$\\frac{1}{2}$$</p>'],
])('%s stay as they are', (_name, html) => {
  expect(sanitizeArticleHtml(html)).toBe(html)
})

test.each([
  [
    '<img src="asset://localhost/%2Fa.png" srcset="b.png 2x" class="wide" onerror="alert(1)">',
    'asset://localhost/%2Fa.png',
  ],
  ['<img src="data:image/png;base64,AAAA" id="root">', 'data:image/png;base64,AAAA'],
  ['<picture><source srcset="b.webp"><img src="https://a.org/b.png"></picture>', 'https://a.org/b.png'],
])('the picture %s keeps only its address, and sends no referrer', (html, address) => {
  // `referrerpolicy` is not among the allowed attributes; a hook sets it after the others have
  // been filtered.
  expect(sanitizeArticleHtml(html)).toBe(`<img src="${address}" referrerpolicy="no-referrer">`)
})

// The last style has 60 declarations of 16 characters and 59 separators of 2, which makes 1078.
// Above 1000 the whole style is dropped, not cut to length.
test.each([
  ['only listed properties', 'color: red; text-align: center; width: calc(100% - 2px)', 'text-align: center'],
  [
    'its properties in normal form',
    'FONT-WEIGHT:bold;;margin : 0 auto;: x;padding',
    'font-weight: bold; margin: 0 auto',
  ],
  ['nothing unsafe', 'width: 1px\\; border: "x"; height: JavaScript:1; position: fixed', null],
  ['nothing of excessive length', 'text-indent: 2em; '.repeat(60), null],
])('a style keeps %s', (_what, style, kept) => {
  const paragraph = document.createElement('p')
  paragraph.setAttribute('style', style)
  paragraph.innerHTML = sanitizeArticleHtml(paragraph.outerHTML)
  // The outer paragraph now holds the sanitised one, and the query finds the inner. `null` means
  // that the attribute is gone, not just empty.
  expect(paragraph.querySelector('p')?.getAttribute('style')).toBe(kept)
})

// Each has once brought a script, a form or a style past some sanitiser.
const INJECTIONS = [
  '<script>alert(1)</script>',
  '<img src=x onerror=alert(1)>',
  '<svg/onload=alert(1)><animate onbegin=alert(1) attributeName=x dur=1s>',
  '<svg><style><img src=x onerror=alert(1)></style></svg>',
  '<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=1 onerror=alert(1)&gt;">',
  '<math href="javascript:alert(1)"><mi>x</mi></math>',
  '<form><math><mtext></form><form><mglyph><style></math><img src onerror=alert(1)>',
  '<a href="java&#x09;script:alert(1)">a</a><a href=" javascript:alert(1)">b</a><a href="data:text/html,<script>">c</a>',
  '<a href="asset://localhost/%2Fa.html">a</a>',
  '<iframe srcdoc="<script>alert(1)</script>"></iframe><object data="javascript:alert(1)"></object><embed src="//a.org">',
  '<noscript><p title="</noscript><img src=x onerror=alert(1)>"></noscript>',
  '<template><img src=x onerror=alert(1)></template><details ontoggle=alert(1) open>a</details>',
  '<form action="https://a.org"><input name="password" autofocus onfocus=alert(1)><button formaction="javascript:1">Go</button>',
  '<style>* { display: none }</style><link rel="stylesheet" href="//a.org/a.css"><meta http-equiv="refresh" content="0">',
  '<base href="//a.org/"><p data-para-index="0" id="root" class="fixed" style="position: fixed" tabindex="0">a</p>',
]

test.each(INJECTIONS)('no script, form or look of the interface gets through in %s', (html) => {
  const page = document.createElement('div')
  page.innerHTML = sanitizeArticleHtml(`<p>before</p>${html}`)
  // Without this check, a sanitiser that returned nothing at all would pass.
  expect(page.textContent).toMatch(/^before/)
  // A value that begins with a refused scheme is listed in place of its attribute's name. It is
  // then missing from `harmless` and fails the test, although `href` and `src` themselves are
  // allowed.
  const names = [...page.querySelectorAll('*')].flatMap((element) => [
    element.localName,
    ...[...element.attributes].map(({ name, value }) => (/^\s*(java|data:text|asset)/i.test(value) ? value : name)),
  ])
  const harmless = [
    'a',
    'details',
    'href',
    'img',
    'math',
    'mi',
    'mtext',
    'open',
    'p',
    'referrerpolicy',
    'src',
    'table',
    'title',
  ]
  expect(names.filter((name) => !harmless.includes(name))).toEqual([])
})

/*
 * Runs openPage on small HTML strings and checks the body it returns. The cases cover names that
 * shadow DOM properties, extreme nesting and the choice of a picture's address. Relative addresses
 * resolve against the fixed page address given to the helper.
 */
import { expect, test } from 'vitest'
import { openPage } from './pageDocument.ts'

const open = (html: string) => openPage(html, 'https://lakes.example/').body

test('no element keeps a name that would hide a property of its form or document', () => {
  const body = open('<form name=body><input name=parentNode><img id=children></form><a name=top></a><p id=text></p>')
  expect(body.innerHTML).toBe('<form><input><img></form><a name="top"></a><p id="text"></p>')
})

test('containers that are nested without end are flattened, and no word is lost', () => {
  const body = open(`${'<div class=a>'.repeat(4000)}deep${'</div>'.repeat(4000)}<div>after</div>`)
  expect([...body.children].map(({ textContent }) => textContent)).toEqual(['deep', 'after'])
  // Of the 4000 nested containers 200 remain, and the one after them makes 201.
  expect(body.querySelectorAll('div')).toHaveLength(201)
})

test('a heading behind hundreds of unclosed elements is still one', () => {
  expect(open(`${'<font>a '.repeat(250)}<h2>Ice</h2>`).querySelector('h2')?.textContent).toBe('Ice')
})

// In the first row the comma inside "b,c.png" follows no size, so it stays in the address, and
// 1400w wins over 640w and 700w.
test.each([
  ['<img srcset="a.png 640w, b,c.png 1400w,d.png 700w">', 'https://lakes.example/b,c.png'],
  ['<img src="data:," srcset="data:," data-srcset="/a.png 2x, /b.png">', 'https://lakes.example/a.png'],
  ['<picture><source srcset="https://m.example/a.webp"><img alt="A lake"></picture>', 'https://m.example/a.webp'],
  ['<img src="small.png" srcset="large.png 2x">', 'https://lakes.example/small.png'],
  ['<img srcset=" , ">', undefined],
])('the picture of %s is found', (html, address) => {
  expect(open(html).querySelector('img')?.getAttribute('src') ?? undefined).toBe(address)
})

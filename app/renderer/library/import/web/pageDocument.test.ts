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
  expect(body.querySelectorAll('div')).toHaveLength(201)
})

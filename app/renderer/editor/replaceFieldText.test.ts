import { expect, test } from 'vitest'
import { placeIn } from './replaceFieldText.ts'

test.each([
  ['another line changes', 'swim|\nread\nswim', 'swim|\nread\nswim very far'],
  ['lines above it come and go', 'a\nb\nswim| far', 'new\n\nnew\nb\nswim| far'],
  ['a line comes right above it', 'a\n|swim', 'a\nnew\n|swim'],
  ['words on both sides of it change in its own line', 'I swim far| away', 'We swim very far| off'],
  ['its line becomes a heading and a line', 'I walk swim| mine', '## Walk\n\nI walk very swim| mine'],
  ['Chinese words change around it', '我游泳|很远', '我们游泳|不远'],
  ['its own word is replaced', 'I sw|im far', 'I walk| far'],
  ['its line is removed', 'a\n\nsw|im\n\nb', 'a\n|\nb'],
  ['the text is replaced', 'sw|im', '|'],
])('the caret stays with its words when %s', (_name, before, after) => {
  const place = placeIn(after.replace('|', ''), before.replace('|', ''), before.indexOf('|'))
  expect(`${after.replace('|', '').slice(0, place)}|${after.replace('|', '').slice(place)}`).toBe(after)
})

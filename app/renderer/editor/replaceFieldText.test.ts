/*
 * Checks that a caret keeps its place among its words when the text around it is replaced. Each
 * row marks the caret with a bar, which is cut out before the call and put back at the returned
 * place, so a failed row shows where the caret landed.
 */
import { expect, test } from 'vitest'
import { placeIn } from './replaceFieldText.ts'

/**
 * One line of 12,000 characters, as it holds no line break.
 */
const LONG_TEXT = 'Water and ice. '.repeat(800)

test.each([
  ['another line changes', 'swim|\nread\nswim', 'swim|\nread\nswim very far'],
  ['a line above it comes', 'a\nb\nswim| far', 'a\nnew\nb\nswim| far'],
  ['an equal line above it comes', 'a\nswim| far', 'a\na\nswim| far'],
  ['lines above and below it change', 'a lake\nI swim| far\nb', 'the lake\nnew\nI swim| far\nc'],
  ['a paragraph comes above its own', 'a\n\nThe lake| is cold', 'a\n\nnew\n\nA lake| is cold'],
  ['a line above its empty one changes', 'the lake\n|\nb', 'a lake\n|\nb'],
  ['a line above its indent changes', 'for (a) {\n  |\n}', 'for (b) {\n  |\n}'],
  ['words are added right behind it', '我游泳|', '我游泳|很远'],
  [
    'words on both sides of it change, some of them alike',
    'The lake. He stood| still in the lake. The reeds.',
    'A small lake. He stood| still in a lake. Many reeds.',
  ],
  ['the word behind it changes, to which no blank leads yet', 'One boat|Two lakes.', 'One boat|Three lakes.'],
  ['one word at the top of its very long line changes', `Cold ${LONG_TEXT}End|.`, `Warm ${LONG_TEXT}End|.`],
  ['the word before it gets a new end', 'the surfac| water', 'the surface| water'],
  ['its own word is replaced', 'I sw|im far', 'I walk| far'],
  ['the text is removed', 'sw|im', '|'],
])('the caret stays with its words when %s', (_name, before, after) => {
  // Only the first bar is cut out, so a row may hold just one. Its index is the caret's offset: 4
  // in 'I sw|im far', where 6 is expected back.
  const place = placeIn(after.replace('|', ''), before.replace('|', ''), before.indexOf('|'))
  expect(`${after.replace('|', '').slice(0, place)}|${after.replace('|', '').slice(place)}`).toBe(after)
})

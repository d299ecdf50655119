/*
 * Checks which addresses yield a video id and which yield null, by running one table of pairs
 * through `youtubeVideoId`.
 */
import { expect, test } from 'vitest'
import { youtubeVideoId } from './youtube.ts'

/**
 * Eleven characters, including an underscore and a hyphen; `slice(1)` leaves ten, which the
 * pattern refuses.
 */
const ID = 'a_b-C123456'

test.each([
  [`https://www.youtube.com/watch?list=x&v=${ID}`, ID],
  [`http://YouTube.com/shorts/${ID}/more`, ID],
  [`https://youtu.be//${ID}/?t=5`, ID],
  [`https://www.youtube.com/watch?v=${ID.slice(1)}`, null],
  [`https://www.youtube.com/watch/?v=${ID}`, null],
  [`https://www.youtube.com/embed/${ID}`, null],
  [`https://m.youtube.com/watch?v=${ID}`, null],
  [`https://youtube.com.example.org/watch?v=${ID}`, null],
  [`ftp://youtu.be/${ID}`, null],
  ['https://www.youtube.com/playlist?list=x', null],
  ['no address', null],
  [null, null],
])('the address %s has the video id %s', (address, id) => {
  expect(youtubeVideoId(address)).toBe(id)
})

/*
 * Sends good, endless and broken pictures through the icon command in one call and checks that
 * each answer keeps its picture's place.
 */
import { isFeedIcon } from '@quillmere/core/feedIcon.ts'
import { expect, test } from 'vitest'
import { endlessPattern } from '../../shell/src/testing/endlessSvg.ts'
import { runCommand } from './commands/registry.ts'
import './feedIcons.ts'

const svg = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64">${content}</svg>`

test('an icon that takes for ever is dropped like a damaged or an invisible one, and the others are drawn', async () => {
  const square = svg('<path d="M0 0h9v9z"/>')
  // The last square shows that drawing goes on after the process stuck on the second picture has
  // ended.
  const pictures = [square, endlessPattern(), '<svg', '', svg(''), square]
  const icons = await runCommand('draw_feed_icons', {
    pictures: pictures.map((picture) => `data:image/svg+xml;base64,${btoa(picture)}`),
  })
  expect(icons.map((icon) => icon !== null && isFeedIcon(icon))).toEqual([true, false, false, false, false, true])
})

// Turns the icons of websites into small bitmaps.

import { list, text } from './arguments.ts'
import { registerCommand } from './commands/registry.ts'
import { drawAsPng } from './drawings.ts'

registerCommand('draw_feed_icons', { pictures: list(text) }, async ({ pictures }) => {
  // The data follows the first comma. Without a comma, `indexOf` gives -1, so the slice starts at
  // 0 and keeps the whole text.
  const sources = pictures.map((picture) => Buffer.from(picture.slice(picture.indexOf(',') + 1), 'base64'))
  const icons = await drawAsPng('icon', sources)
  return icons.map((icon) => icon && `data:image/png;base64,${Buffer.from(icon).toString('base64')}`)
})

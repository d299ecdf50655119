// Wraps and shortens titles for labels. Widths are estimated from the characters, so no label waits for a font.

import type { MapNodeType } from '../../../wiki/relationMap.ts'
import { clamp, NEAR_SCALE } from '../model/view.ts'

export const LABEL_FONT_SIZE = 11
export const LABEL_LINE_HEIGHT = 13
export const LABEL_WIDTH = 88
export const SATELLITE_LABEL_SCALE = 1.3
const TITLE_FONT_SIZE = 12
const SUMMARY_LABEL_SCALE = 0.5

/** A run that holds a Latin letter or a digit stays whole; anything else may break after each character. */
const TOKEN = /[\p{L}\p{N}\p{P}]*[A-Za-z0-9][\p{L}\p{N}\p{P}]*\s*|\S\s*/gu

export function labelCharWidth(character: string, fontSize = TITLE_FONT_SIZE): number {
  return (character.codePointAt(0) ?? 0) < 256 ? (7 * fontSize) / TITLE_FONT_SIZE : fontSize
}

export function labelTextWidth(text: string, fontSize = TITLE_FONT_SIZE): number {
  let width = 0
  for (const character of text) width += labelCharWidth(character, fontSize)
  return width
}

/** The last character may overflow: replacing it by an ellipsis would save no room. */
export function ellipsizeToWidth(text: string, maxWidth: number): string {
  const characters = [...text]
  const count = countFitting(characters, maxWidth, TITLE_FONT_SIZE)
  return count < characters.length - 1 ? `${characters.slice(0, count).join('').trimEnd()}…` : text
}

export function wrapMapLabel(text: string, maxWidth: number, maxLines = 2, fontSize = LABEL_FONT_SIZE): string[] {
  const lines: string[] = []
  const fits = (line: string) => labelTextWidth(line.trimEnd(), fontSize) <= maxWidth
  let rest = text.trim()
  while (rest !== '' && lines.length < maxLines - 1 && !fits(rest)) {
    let line = ''
    for (const [token] of rest.matchAll(TOKEN)) {
      if (!fits(line + token)) break
      line += token
    }
    const characters = [...rest]
    line ||= characters.slice(0, Math.max(1, countFitting(characters, maxWidth, fontSize))).join('')
    lines.push(line.trimEnd())
    rest = rest.slice(line.length).trimStart()
  }
  return rest === '' ? lines : [...lines, ellipsizeToWidth(rest, (maxWidth * TITLE_FONT_SIZE) / fontSize)]
}

/** Returns whether the label is shown at this scale even when nothing emphasises its node. */
export function labelVisibleAtScale(type: MapNodeType, scale: number, isSatellite: boolean): boolean {
  if (isSatellite) return scale >= SATELLITE_LABEL_SCALE
  return type === 'book' || (type === 'output' && scale >= SUMMARY_LABEL_SCALE)
}

/** Returns the factor that keeps labels readable while the drawing shrinks: a third larger at most. */
export function legibleLabelScale(scale: number): number {
  return clamp(1 / scale, 1, 1 / NEAR_SCALE)
}

function countFitting(characters: readonly string[], maxWidth: number, fontSize: number): number {
  let width = 0
  const count = characters.findIndex((character) => {
    width += labelCharWidth(character, fontSize)
    return width > maxWidth
  })
  return count < 0 ? characters.length : count
}

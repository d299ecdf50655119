// Shortens titles for notices and narrow places.

/** The most characters of a title or text that a notice shows: the more else the notice says, the fewer. */
export const NOTICE_TITLE_LENGTH = { short: 12, medium: 14, long: 16 } as const

export function shortened(text: string, length: number): string {
  if (text.length <= length) return text
  // The cut may fall into the middle of a character that takes two places, such as an emoji.
  return `${text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '')}…`
}

// A title cut for a notice or a narrow place.

export function shortened(text: string, length: number): string {
  if (text.length <= length) return text
  // The cut may fall into the middle of a character that takes two places, such as an emoji.
  return `${text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '')}…`
}

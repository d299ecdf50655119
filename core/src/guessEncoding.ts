// Tells the encoding of a text that is not in UTF-8. Nearly any bytes decode without an error in nearly any of the old
// encodings, so the guess goes by whether the result looks like a language.

const SAMPLE_BYTES = 2 ** 16
/** Fewer frequent characters than this may come about by chance. */
const MIN_FREQUENT = 3
const FREQUENT_CHINESE = /[，。的一是不了在有人我]/g

/** In a real text, at least `share` of the characters beyond ASCII are frequent ones. */
const LANGUAGES = [
  { encoding: 'gb18030', frequent: FREQUENT_CHINESE, share: 0.06 },
  { encoding: 'big5', frequent: FREQUENT_CHINESE, share: 0.06 },
  { encoding: 'shift_jis', frequent: /[ぁ-んァ-ン]/g, share: 0.25 },
  { encoding: 'euc-kr', frequent: /[이다는의에을를하가고지]/g, share: 0.1 },
  // Letters count only inside a Cyrillic word: single accented letters have the same bytes.
  { encoding: 'windows-1251', frequent: /(?<=[А-я]{2})[оеаинт]/g, share: 0.2 },
]

export function guessEncoding(bytes: Uint8Array): string {
  const start = Math.max(0, bytes.findIndex(isBeyondAscii))
  const sample = bytes.subarray(start, start + SAMPLE_BYTES)
  const language = LANGUAGES.find(({ encoding, frequent, share }) => {
    const text = new TextDecoder(encoding).decode(sample)
    return lengthOf(frequent, text) >= Math.max(MIN_FREQUENT, share * lengthOf(/\P{ASCII}/gu, text))
  })
  // A few Chinese words hold too few frequent characters to be recognised.
  return language?.encoding ?? (isWestern(sample) ? 'windows-1252' : 'gb18030')
}

/** In western languages, characters beyond ASCII mostly stand alone, or as two small letters: "Brücke", "Größe". */
function isWestern(sample: Uint8Array): boolean {
  // A space that does not break sets French quotes apart.
  const text = new TextDecoder('windows-1252').decode(sample).replaceAll('\u00a0', ' ')
  const alone = lengthOf(/(?<!\P{ASCII})(?:[ß-ÿ’]{2,3}|\P{ASCII})(?!\P{ASCII})/gu, text)
  return alone > lengthOf(/\P{ASCII}/gu, text) / 2
}

const isBeyondAscii = (byte: number) => byte > 0x7f

/** Returns how many characters of the text the pattern matches. */
const lengthOf = (pattern: RegExp, text: string) => text.length - text.replace(pattern, '').length

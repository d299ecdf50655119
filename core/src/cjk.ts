// Rules for Chinese, Japanese and Korean text, shared by the search and the readers.

/**
 * One Chinese, Japanese or Korean character or punctuation mark, as a pattern for the flag "u". These scripts need no
 * blank beside a character, so a line may break there.
 */
export const CJK = String.raw`[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}\u3001-\u303f\uff00-\uffef]`

const RADICAL = /[\u2e80-\u2fd5]/g

/** Pairs of a radical and its character, for radicals whose Unicode compatibility form is not the common character. */
const RADICAL_PAIRS =
  '⼾户⺎兀⺒巳⺓幺⺠民⻄西⻅见⻆角⻉贝⻋车⻑長⻓长⻔门⻘青⻙韦⻚页⻛风⻜飞⻝食⻢马⻣骨⻤鬼⻥鱼⻦鸟⻧卤⻨麦⻩黄⻪黾⻫斉⻬齐⻭歯⻮齿⻯竜⻰龙⻱龜⻲亀'

/**
 * A PDF, such as one that a browser has printed, may hold radicals in place of the characters that look the same:
 * U+2F64 for U+7528, "用". Returns the text with the characters, in the same length.
 */
export function withoutRadicals(text: string): string {
  return text.replace(RADICAL, (radical) => {
    const at = RADICAL_PAIRS.indexOf(radical)
    return at < 0 ? radical.normalize('NFKC') : RADICAL_PAIRS.charAt(at + 1)
  })
}

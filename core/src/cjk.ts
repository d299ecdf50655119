/**
 * One Chinese, Japanese or Korean character or punctuation mark, as a pattern for the flag "u". These scripts need no
 * blank beside a character, so a line may break there.
 */
export const CJK = String.raw`[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}\u3001-\u303f\uff00-\uffef]`

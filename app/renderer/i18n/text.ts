// The type of a text. A text that lacks one of the languages does not compile.

/** Chinese has one form for every number. The number itself is the parameter `count`. */
export interface PluralText {
  readonly zh: string
  readonly en: { readonly one: string; readonly other: string }
}

export interface PlainText {
  readonly zh: string
  readonly en: string
}

export interface Texts {
  readonly [key: string]: PlainText | PluralText | Texts
}

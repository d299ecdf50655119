// The two languages in which every text of the program exists.

export type UiLanguage = 'zh' | 'en'

export interface BothLanguages {
  zh: string
  en: string
}

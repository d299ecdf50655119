// The gallery's texts are written in the components, in both languages.

import { createContext, useContext } from 'react'

export type Language = 'zh' | 'en'

export const LanguageContext = createContext<Language>('zh')

export function useText(): (zh: string, en: string) => string {
  const language = useContext(LanguageContext)
  return (zh, en) => (language === 'en' ? en : zh)
}

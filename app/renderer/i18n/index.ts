// Texts of the interface in Chinese and English, and the choice between the two.
//
//   const { t } = useTranslation('feeds')                   in a screen: t('actions.moved', { name })
//   i18n.t('feeds:actions.moved', { name })                 elsewhere, always with the namespace
//   i18n.t('editor:slash.items.cite.title', { lng: 'zh' })  in a given language

export type { UiLanguage } from '@quillmere/core/language.ts'
export { useTranslation } from 'react-i18next'
export { changeUiLanguage, initUiLanguageFromDb } from './choice.ts'
export { currentUiLanguage, i18n, useUiLanguage } from './instance.ts'
export { RichText } from './RichText.tsx'

// Chooses the language of the interface.

import { Languages } from 'lucide-react'
import { changeUiLanguage, currentUiLanguage, type UiLanguage, useTranslation } from '../../i18n/index.ts'
import { SegmentedControl, SidebarEntry, useSidebarOpen } from '../../ui/index.ts'

/**
 * Each label is written in its own language and is not translated, so users find theirs whatever
 * the current language is.
 */
const LANGUAGE_OPTIONS: ReadonlyArray<{ value: UiLanguage; label: string }> = [
  { value: 'zh', label: '中文' },
  { value: 'en', label: 'EN' },
]

export function LanguageSwitch() {
  const { t } = useTranslation(['sidebar', 'common'])
  const open = useSidebarOpen()
  const current = currentUiLanguage()
  // On the folded rail, one entry stands in for the two-way control and switches straight to the
  // other language: "en" gives "zh", and "zh" gives "en". A third language would need another way
  // to choose here, not just a new option in the list.
  if (!open) {
    const other = current === 'en' ? 'zh' : 'en'
    return (
      <SidebarEntry
        icon={<Languages />}
        label={t('language')}
        hint={t('switchLanguage', { lang: t(`common:language.${other}`) })}
        onOpen={() => changeUiLanguage(other)}
      />
    )
  }
  return (
    <div className="flex h-8 items-center gap-2.25 pr-3.25 pl-4.5">
      <Languages className="text-ink-3" />
      <span className="flex-1">{t('language')}</span>
      <SegmentedControl
        label={t('language')}
        options={LANGUAGE_OPTIONS}
        value={current}
        onValueChange={changeUiLanguage}
      />
    </div>
  )
}

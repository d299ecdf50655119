// The button that saves a translated passage as an excerpt, once.

import { Highlighter } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { Button } from '../../ui/index.ts'

export function SaveExcerptControl({ savedId, onSave }: { savedId: string | null; onSave: () => unknown }) {
  const { t } = useTranslation('reader')
  const [saving, setSaving] = useState(false)

  async function save(): Promise<void> {
    // The button stays busy until the save settles. The finally block frees it after a failure
    // too, so that the user can try again.
    setSaving(true)
    try {
      await onSave()
    } finally {
      setSaving(false)
    }
  }
  // Once the passage has an id, the text replaces the button and no second save can start from
  // here.
  if (savedId) return <p className="px-2 py-1.25 text-ink-3 text-small">{t('excerpt.saved')}</p>
  return (
    <Button variant="ghost" size="sm" busy={saving} onClick={save}>
      <Highlighter />
      {t('excerpt.save')}
    </Button>
  )
}

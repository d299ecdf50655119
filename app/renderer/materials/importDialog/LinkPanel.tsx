// Takes the address of an article or of a podcast episode.

import { type FormEvent, useEffect, useRef } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { Button, TextField } from '../../ui/index.ts'

/**
 * Keeps no text of its own: each change goes up through onChange and comes back as link,
 * untrimmed.
 */
export function LinkPanel({
  link,
  busy,
  onChange,
  onImport,
}: {
  link: string
  busy: boolean
  onChange: (link: string) => void
  onImport: () => void
}) {
  const { t } = useTranslation('import')
  const field = useRef<HTMLInputElement>(null)
  // The empty list of dependencies gives focus once, on mounting, so later renders do not pull it
  // back.
  useEffect(() => field.current?.focus(), [])

  function submit(event: FormEvent): void {
    // Otherwise the browser would submit the form itself and load a page.
    event.preventDefault()
    // Checked here as well as on the button, because a form can be submitted without a click.
    // Spaces alone count as empty.
    if (!busy && link.trim()) onImport()
  }

  return (
    <form onSubmit={submit} className="flex h-full flex-col justify-between">
      <TextField
        ref={field}
        type="text"
        inputMode="url"
        label={t('modal.tabs.url')}
        labelHidden
        description={t('modal.urlHint')}
        placeholder="https://example.com/article"
        value={link}
        onChange={(event) => onChange(event.target.value)}
      />
      <Button type="submit" busy={busy} disabled={!link.trim()} className="self-end">
        {busy ? t('modal.fetching') : t('modal.importArticle')}
      </Button>
    </form>
  )
}

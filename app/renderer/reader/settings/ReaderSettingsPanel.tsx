// The settings for the font, and for the keys that translation and search need.

import { Radio } from '@base-ui/react/radio'
import { RadioGroup } from '@base-ui/react/radio-group'
import { X } from 'lucide-react'
import { type FormEvent, type ReactNode, useId, useState } from 'react'
import { toast } from 'sonner'
import { useTranslation } from '../../i18n/index.ts'
import { READER_FONT_OPTIONS, READER_FONT_SIZES, type ReaderSettings } from '../../library/readerSettings.ts'
import { Button, cn, DialogTitle, focusRing, IconButton, Input, SheetClose } from '../../ui/index.ts'
import { familiesInWindow } from '../readingFace.ts'

/**
 * The font family and size come from `ReaderSettings`. The panel keeps none of these values
 * itself: each change goes out through a callback, and the controls show it once the parent passes
 * the new value back in.
 */
export interface ReaderSettingsPanelProps extends ReaderSettings {
  apiKeyDraft: string
  proxyTokenDraft: string
  /** True if the keys could not be read: an empty draft then does not mean that there is no key. */
  areKeysUnreadable: boolean
  onFontFamily: (family: string) => void
  onFontSize: (pixels: number) => void
  onApiKeyDraft: (key: string) => void
  onProxyTokenDraft: (key: string) => void
  /** These two functions fail when the key was not stored. */
  onSaveApiKey: () => Promise<void>
  onSaveProxyToken: () => Promise<void>
}

/**
 * Both key forms get the same `areKeysUnreadable`, but each compares it with its own draft and
 * keeps its own saving state. With unreadable keys, an empty first draft and "sk-2" in the second,
 * the first form is blocked and the second can still save.
 */
export function ReaderSettingsPanel(props: ReaderSettingsPanelProps) {
  const { t } = useTranslation(['settings', 'agent', 'common'])
  return (
    <>
      <div className="-mr-2 flex items-center justify-between pb-3">
        <DialogTitle>{t('title')}</DialogTitle>
        <SheetClose
          render={
            <IconButton label={t('agent:close')}>
              <X />
            </IconButton>
          }
        />
      </div>
      <Section title={t('font')}>
        {(labelId) => (
          <RadioGroup
            aria-labelledby={labelId}
            value={props.fontFamily}
            onValueChange={(family) => props.onFontFamily(family as string)}
            className="grid grid-cols-2 gap-2"
          >
            {READER_FONT_OPTIONS.map(({ label, value }) => (
              <Radio.Root
                key={value}
                value={value}
                style={{ fontFamily: familiesInWindow(value) }}
                className={cn(choice, 'text-small')}
              >
                {label}
              </Radio.Root>
            ))}
          </RadioGroup>
        )}
      </Section>
      <Section title={t('fontSize')}>
        {(labelId) => (
          <RadioGroup
            aria-labelledby={labelId}
            value={props.fontSize}
            onValueChange={(pixels) => props.onFontSize(pixels as number)}
            className="flex gap-1.5"
          >
            {READER_FONT_SIZES.map((pixels) => (
              <Radio.Root key={pixels} value={pixels} className={cn(choice, 'flex-1 px-0 tabular-nums')}>
                {pixels}
              </Radio.Root>
            ))}
          </RadioGroup>
        )}
      </Section>
      <Section title={t('translationKey')}>
        {(labelId) => (
          <KeyForm
            labelId={labelId}
            placeholder="sk-…"
            draft={props.apiKeyDraft}
            isUnreadable={props.areKeysUnreadable}
            onDraft={props.onApiKeyDraft}
            onSave={props.onSaveApiKey}
            saved={t('apiKeySaved')}
          />
        )}
      </Section>
      <Section title={t('semanticSearchKey')}>
        {(labelId) => (
          <KeyForm
            labelId={labelId}
            placeholder={t('siliconflowPlaceholder')}
            draft={props.proxyTokenDraft}
            isUnreadable={props.areKeysUnreadable}
            onDraft={props.onProxyTokenDraft}
            onSave={props.onSaveProxyToken}
            saveLabel={t('saveSiliconflowKey')}
            saved={t('siliconflowKeySaved')}
          />
        )}
      </Section>
    </>
  )
}

/**
 * Shared by the font and size choices. The `data-checked` variants follow the attribute that the
 * radio sets on itself, so no class has to be chosen by comparing values here. It is read when the
 * panel renders, by which time the whole module has run, so it may stand below the panel.
 */
const choice = cn(
  'flex h-8 cursor-default select-none items-center justify-center whitespace-nowrap rounded-control border border-line-2 bg-paper px-1 text-ui transition-colors duration-120 hover:bg-hover active:bg-press data-checked:border-accent data-checked:bg-accent-soft data-checked:text-primary',
  focusRing,
)

/**
 * Makes the heading's id and hands it to `children`, which is a function for this reason: the
 * control inside needs the id for `aria-labelledby`, and `useId` keeps it distinct for each
 * section.
 */
function Section({ title, children }: { title: string; children: (labelId: string) => ReactNode }) {
  const labelId = useId()
  return (
    <section className="border-line border-t py-4">
      <h3 id={labelId} className="mb-2.5 text-ink-3 text-tiny uppercase">
        {title}
      </h3>
      {children(labelId)}
    </section>
  )
}

interface KeyFormProps {
  labelId: string
  placeholder: string
  draft: string
  /**
   * Blocks saving only together with an empty draft; as soon as a key is typed, the form works as
   * usual.
   */
  isUnreadable: boolean
  onDraft: (key: string) => void
  onSave: () => Promise<void>
  /** The button's accessible name, when "Save" alone is ambiguous. */
  saveLabel?: string
  saved: string
}

/**
 * The draft belongs to the parent; the form itself holds just whether a save is running. The
 * unreadable case disables the button, shows the alert and stops `save`, all from the one value
 * `isHidden`, so the three cannot disagree.
 */
function KeyForm({ labelId, placeholder, draft, isUnreadable, onDraft, onSave, saveLabel, saved }: KeyFormProps) {
  const { t } = useTranslation(['common', 'settings'])
  // Saving an empty field would delete the key that it does not show.
  const isHidden = isUnreadable && draft === ''
  const [isSaving, setIsSaving] = useState(false)

  // Runs one save from submit to notice. A failure of `onSave` ends in the error toast and does
  // not leave this function, and the draft is left as it is, so the user can try again.
  async function save(event: FormEvent): Promise<void> {
    // Without this the browser would send the form itself and load the page anew.
    event.preventDefault()
    // The disabled button is not enough, because `requestSubmit()` gets here without it. An empty
    // draft does pass when the keys were readable, and then reaches `onSave`.
    if (isSaving || isHidden) return
    setIsSaving(true)
    try {
      // Must be awaited: otherwise the success notice would appear before the key is stored, and a
      // later rejection would miss the `catch`.
      await onSave()
      toast.success(saved)
    } catch {
      toast.error(t('saveFailedSeeConsole'))
    } finally {
      // Runs after success and failure alike; if it were skipped after a failure, `isSaving` would
      // stay true and block each further attempt.
      setIsSaving(false)
    }
  }

  return (
    <form onSubmit={save} className="flex flex-wrap gap-2">
      <Input
        type="password"
        autoComplete="off"
        spellCheck={false}
        aria-labelledby={labelId}
        className="flex-1 not-placeholder-shown:font-mono"
        placeholder={placeholder}
        value={draft}
        onValueChange={onDraft}
      />
      <Button type="submit" variant="outline" busy={isSaving} disabled={isHidden} aria-label={saveLabel}>
        {t('save')}
      </Button>
      {isHidden && (
        <p role="alert" className="w-full text-danger text-small">
          {t('settings:apiSettings.readFailed')}
        </p>
      )}
    </form>
  )
}

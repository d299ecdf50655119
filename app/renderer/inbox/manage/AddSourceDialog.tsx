// The dialog that follows a site by its address, or many from an OPML file. It keeps the typed text while it is closed.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { ChevronRight, FileUp, Link } from 'lucide-react'
import { type FormEvent, useId, useState } from 'react'
import { toast } from 'sonner'
import { DEFAULT_RSSHUB_INSTANCE, readRsshubInstance, saveRsshubInstance } from '../../feeds/rsshub.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { useTranslation } from '../../i18n/index.ts'
import {
  Button,
  Collapsible,
  CollapsibleContent,
  CollapsibleTrigger,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  Input,
  InputGroup,
  InputGroupInput,
  Separator,
} from '../../ui/index.ts'
import { importFeedsOpml } from './opmlFiles.ts'

export interface AddSourceDialogProps {
  /**
   * The caller owns this flag. The dialog asks to be closed through onOpenChange, also after a
   * successful subscription or import.
   */
  open: boolean
  onOpenChange(open: boolean): void
  /** The folder for new feeds. */
  folderId?: string | null
}

const LABEL = 'mb-1.5 block font-semibold'
const HINT = 'mt-1.5 text-ink-3 text-small'

/**
 * The address, the error and the busy flag live in this component rather than inside the dialog's
 * content, so they last as long as the caller keeps it mounted, whether or not the dialog is open.
 * The address form, the OPML button and the advanced setting work independently of each other.
 */
export function AddSourceDialog({ open, onOpenChange, folderId = null }: AddSourceDialogProps) {
  const { t } = useTranslation(['feeds', 'agent'])
  const fieldId = useId()
  const [address, setAddress] = useState('')
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  // The initialiser runs once, on mount. The advanced part starts open only if an instance other
  // than the default is stored, so that a changed setting is in view. After that, only the user's
  // toggling changes it.
  const [isAdvancedOpen, setIsAdvancedOpen] = useState(() => readRsshubInstance() !== DEFAULT_RSSHUB_INSTANCE)

  async function subscribe(event: FormEvent): Promise<void> {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    // A blank address, or a submit while a request is still running, does nothing. An address made
    // of spaces counts as blank, as it does for the disabled state of the button.
    if (isBusy || !address.trim()) return
    setIsBusy(true)
    setError(null)
    try {
      // A resolved call means that the feed was added, even if lastError is set. That case gets a
      // warning with the reason instead of the success message, and the dialog closes either way.
      const { title, lastError: reason } = await useInboxStore.getState().addFeed(address.trim(), folderId)
      // Cleared only once the feed is added. After a failure the address stays in the field to be
      // corrected and sent again.
      setAddress('')
      if (reason) toast.warning(t('addSource.subscribedUnfetched', { title, reason }))
      else toast.success(t('addSource.subscribed', { title }))
      onOpenChange(false)
    } catch (failure) {
      // A failure is shown under the field and the dialog stays open, since onOpenChange is
      // reached only on success.
      setError(errorMessageOr(failure, t('addSource.subscribeFailed')))
    } finally {
      // Runs after success and failure alike; otherwise the guard at the top would block every
      // later submit.
      setIsBusy(false)
    }
  }

  async function importOpml(): Promise<void> {
    // A falsy result leaves the dialog open, so the user can choose another file or type an
    // address instead.
    if (await importFeedsOpml(folderId)) onOpenChange(false)
  }

  return (
    <Dialog open={open} onOpenChange={(isOpen) => onOpenChange(isOpen)}>
      <DialogContent closeLabel={t('agent:close')}>
        <DialogHeader>
          <DialogTitle>{t('addSource.title')}</DialogTitle>
          <DialogDescription>{t('addSource.description')}</DialogDescription>
        </DialogHeader>
        <form onSubmit={subscribe}>
          <label htmlFor={fieldId} className={LABEL}>
            {t('addSource.pasteLabel')}
          </label>
          <div className="flex gap-2">
            <InputGroup>
              <Link />
              <InputGroupInput
                id={fieldId}
                aria-label={t('addSource.pasteAria')}
                aria-invalid={error !== null || undefined}
                aria-describedby={error === null ? undefined : `${fieldId}-error`}
                placeholder={t('addSource.pastePlaceholder')}
                autoComplete="off"
                spellCheck={false}
                value={address}
                onChange={({ target }) => {
                  setAddress(target.value)
                  // The message belongs to the address that was sent, so the first edit removes it
                  // together with the field's invalid state.
                  setError(null)
                }}
              />
            </InputGroup>
            <Button type="submit" busy={isBusy} disabled={!address.trim()}>
              {t(isBusy ? 'addSource.adding' : 'addSource.add')}
            </Button>
          </div>
          {error !== null && (
            <p id={`${fieldId}-error`} role="alert" className="wrap-anywhere mt-1.5 text-danger text-small">
              {error}
            </p>
          )}
        </form>
        <Separator />
        <div>
          <h3 className={LABEL}>{t('addSource.importOpml')}</h3>
          <Button variant="outline" onClick={importOpml}>
            <FileUp />
            {t('addSource.chooseOpml')}
          </Button>
          <p className={HINT}>{t('addSource.opmlHint')}</p>
        </div>
        <Separator />
        <Collapsible open={isAdvancedOpen} onOpenChange={setIsAdvancedOpen} className="-mt-1">
          <CollapsibleTrigger
            render={
              <Button variant="ghost" size="sm" className="group -ml-2.5 aria-expanded:not-hover:bg-transparent" />
            }
          >
            {t('addSource.advanced')}
            <ChevronRight className="size-3.5 transition-transform duration-150 group-aria-expanded:rotate-90" />
          </CollapsibleTrigger>
          {/* The panel is wider than its content, so that the field's halo is not cut off. */}
          <CollapsibleContent className="-mx-1 px-1">
            <RssHubInstanceSetting />
          </CollapsibleContent>
        </Collapsible>
      </DialogContent>
    </Dialog>
  )
}

/**
 * A form of its own, placed outside the address form because HTML does not allow nested forms.
 * Enter in this field therefore saves the instance and does not subscribe to anything.
 */
function RssHubInstanceSetting() {
  const { t } = useTranslation('feeds')
  const fieldId = useId()
  // The function is passed, not called, so the stored instance is read only on the first render.
  // Typing then changes this local copy alone, and nothing is stored before the form is submitted.
  const [instance, setInstance] = useState(readRsshubInstance)

  function save(event: FormEvent): void {
    event.preventDefault()
    // The field takes over what saveRsshubInstance returns, so it shows that result even where it
    // differs from the typed text.
    setInstance(saveRsshubInstance(instance))
    toast.success(t('addSource.saved'))
  }

  return (
    <form onSubmit={save} className="py-2">
      <label htmlFor={fieldId} className={LABEL}>
        {t('addSource.rssHubInstance')}
      </label>
      <div className="flex gap-2">
        <Input
          id={fieldId}
          placeholder={DEFAULT_RSSHUB_INSTANCE}
          autoComplete="off"
          spellCheck={false}
          value={instance}
          onChange={({ target }) => setInstance(target.value)}
        />
        <Button type="submit" variant="outline">
          {t('addSource.save')}
        </Button>
      </div>
      <p className={HINT}>{t('addSource.rssHubHint')}</p>
    </form>
  )
}

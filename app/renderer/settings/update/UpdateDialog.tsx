// The dialog that offers a newer version. It downloads the version and restarts the application, or links to the
// installer where the application cannot replace itself.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { openUrl, type UpdateInfo } from '../../platform/index.ts'
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Progress,
} from '../../ui/index.ts'
import { downloadAndInstallUpdate, relaunchApp } from './updateService.ts'

/**
 * Offers an update and leads through its steps: download, installation, restart. The outer
 * component owns the flag for a running download, because it must refuse to close meanwhile; the
 * inner one owns the progress, the outcome and the error message. An update with a
 * `manualDownloadUrl` takes a shorter way: the button opens that address and the dialog closes.
 */
interface UpdateDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  update: UpdateInfo | null
  /** Called when the user puts the update off. */
  onPostpone: () => void
}

export function UpdateDialog({ open, onOpenChange, update, onPostpone }: UpdateDialogProps) {
  const [isDownloading, setIsDownloading] = useState(false)
  // The version serves as `key` of the steps. If another version is offered while the dialog is
  // open, they start anew, without the progress or error of the former one.
  return (
    // The dialog cannot be closed during the download, so that the user sees the outcome.
    <Dialog open={open} onOpenChange={(next) => isDownloading || onOpenChange(next)}>
      <DialogContent>
        <UpdateSteps
          key={update?.version}
          update={update}
          isDownloading={isDownloading}
          onDownloading={setIsDownloading}
          onPostpone={onPostpone}
          onClose={() => onOpenChange(false)}
        />
      </DialogContent>
    </Dialog>
  )
}

interface UpdateStepsProps {
  update: UpdateInfo | null
  isDownloading: boolean
  onDownloading: (isDownloading: boolean) => void
  onPostpone: () => void
  onClose: () => void
}

/** The steps are mounted at each opening, so that they start from the beginning. */
function UpdateSteps({ update, isDownloading, onDownloading, onPostpone, onClose }: UpdateStepsProps) {
  const { t } = useTranslation('app')
  const [progress, setProgress] = useState({ downloaded: 0, total: 0 })
  // Null before the first attempt and during a download. A restart moves from `installed` to
  // `relaunching`, and back if it does not begin.
  const [outcome, setOutcome] = useState<'installed' | 'relaunching' | 'error' | null>(null)
  const [message, setMessage] = useState('')
  // Notes of nothing but blanks become an empty text and give way to the standard text below.
  const notes = update?.body?.trim()
  const manualUrl = update?.manualDownloadUrl

  // Shared by the installation, the restart and the opening of the download page, so their errors
  // appear in the same place.
  function fail(error: unknown): void {
    setMessage(messageOf(error))
    setOutcome('error')
  }

  async function install(found: UpdateInfo): Promise<void> {
    onDownloading(true)
    // Removes the error of an earlier attempt, which would otherwise stand beside the new
    // progress.
    setOutcome(null)
    // A retry would otherwise begin with the amounts at which the last attempt stopped.
    setProgress({ downloaded: 0, total: 0 })
    try {
      await downloadAndInstallUpdate(found, (downloaded, total) => setProgress({ downloaded, total }))
      setOutcome('installed')
    } catch (error) {
      fail(error)
    } finally {
      // Runs after success and failure alike. Without it the dialog would stay locked.
      onDownloading(false)
    }
  }

  function relaunch(): void {
    setOutcome('relaunching')
    // A falsy result means that the restart has not begun, so the button becomes usable again.
    // After a true one it stays busy until the application ends.
    relaunchApp().then((hasBegun) => hasBegun || setOutcome('installed'), fail)
  }

  // Only the button for later reports a postponement. Closing the dialog in another way goes
  // through `onOpenChange` alone.
  function postpone(): void {
    onPostpone()
    onClose()
  }

  // The restart still counts as installed, so the message and the button stay in place while the
  // button is busy.
  const isInstalled = outcome === 'installed' || outcome === 'relaunching'
  return (
    <>
      <DialogHeader>
        <DialogTitle>{t('update.title', { version: update?.version ?? '' })}</DialogTitle>
        <DialogDescription className="max-h-[50dvh] overflow-y-auto whitespace-pre-line wrap-anywhere">
          {notes || t(manualUrl ? 'update.manualHint' : 'update.defaultBody')}
        </DialogDescription>
      </DialogHeader>
      {notes && manualUrl && <p className="text-ink-2">{t('update.manualHint')}</p>}
      {isDownloading && <DownloadProgress {...progress} />}
      {isInstalled && <p role="status">{t('update.installed')}</p>}
      {outcome === 'error' && (
        <p role="alert" className="text-warn wrap-anywhere">
          {t('update.failed', { message: message || t('update.unknownError') })}
        </p>
      )}
      <DialogFooter>
        {isInstalled ? (
          <Button busy={outcome === 'relaunching'} onClick={relaunch}>
            {t('update.relaunch')}
          </Button>
        ) : (
          <>
            <Button variant="outline" disabled={isDownloading} onClick={postpone}>
              {t('update.later')}
            </Button>
            {manualUrl ? (
              <Button onClick={() => openUrl(manualUrl).then(onClose, fail)}>{t('update.goDownload')}</Button>
            ) : (
              <Button busy={isDownloading} disabled={!update} onClick={() => update && install(update)}>
                {t(isDownloading ? 'update.downloading' : outcome === 'error' ? 'update.retry' : 'update.installNow')}
              </Button>
            )}
          </>
        )}
      </DialogFooter>
    </>
  )
}

/** `total` is 0 when the size is unknown. */
function DownloadProgress({ downloaded, total }: { downloaded: number; total: number }) {
  const { t } = useTranslation('app')
  const amounts = { downloaded: inMegabytes(downloaded), total: inMegabytes(total) }
  // Both amounts are passed in either case; the text for an unknown size is chosen when there is
  // no total to compare with.
  const text = t(total > 0 ? 'update.downloadingProgress' : 'update.downloadingBytes', amounts)
  // 45,000,000 of 60,000,000 bytes give 75. The limit holds if more bytes arrive than were
  // announced: 61,200,000 would give 102 and becomes 100. An unknown size gives null, which avoids
  // a division by zero.
  const percent = total > 0 ? Math.min(100, Math.round((downloaded / total) * 100)) : null
  return (
    <div className="flex flex-col gap-2">
      <Progress value={percent} aria-label={t('update.downloading')} />
      <p className="text-ink-3 text-small tabular-nums">{text}</p>
    </div>
  )
}

/** Always has one decimal, so that the line does not change its length. */
function inMegabytes(bytes: number): string {
  // A megabyte is counted as a million bytes: 12,340,000 gives `12.3`, and 0 gives `0.0`.
  return (bytes / 1_000_000).toFixed(1)
}

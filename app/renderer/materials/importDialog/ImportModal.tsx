// Adds files and links to the library. The dialog may be closed during an import: notices report the outcome.

import { useRef, useState } from 'react'
import { toast } from 'sonner'
import { useTranslation } from '../../i18n/index.ts'
import { classifyImportError } from '../../library/import/importErrors.ts'
import { Dialog, DialogContent, DialogHeader, DialogTitle, Tab, TabList, TabPanel, Tabs } from '../../ui/index.ts'
import { FilePanel } from './FilePanel.tsx'
import { importFiles, importLink } from './importActions.ts'
import { LinkPanel } from './LinkPanel.tsx'
import { pickImportFiles } from './pickImportFiles.ts'
import { useFileDrop } from './useFileDrop.ts'

/**
 * Each name is both the value of a tab and the end of its translation key, so a new one needs a
 * text and a TabPanel too.
 */
const IMPORT_TABS = ['file', 'url'] as const

export interface ImportModalProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** Receives the ids of the sources that one action created. */
  onImported?: (ids: readonly string[]) => void | Promise<void>
}

export function ImportModal({ open, onOpenChange, onImported }: ImportModalProps) {
  const { t } = useTranslation(['import', 'agent'])
  const [tab, setTab] = useState<(typeof IMPORT_TABS)[number]>('file')
  const [link, setLink] = useState('')
  const [busy, setBusy] = useState(false)
  // A ref changes at once, where state would wait for the next render. It covers the time in which
  // the picker is open and busy is still false.
  const isChoosing = useRef(false)
  const { isOver, dropTarget } = useFileDrop((files) => run(() => importFiles(files)))

  /** Returns whether a source was added. */
  async function run(action: () => Promise<string[]>, failure: string = t('modal.importFailed')): Promise<boolean> {
    // Turned away without a notice; the caller sees the same false as after a failure.
    if (busy) return false
    setBusy(true)
    try {
      const ids = await action()
      // The action has already told the user why nothing was added. The dialog stays open for
      // another try.
      if (ids.length === 0) return false
      // Awaited before closing, so the dialog stays busy until the caller has dealt with the new
      // sources.
      await tellImported(ids)
      onOpenChange(false)
      return true
    } catch (error) {
      toast.error(classifyImportError(String(error), failure))
      return false
    } finally {
      setBusy(false)
    }
  }

  // Has its own catch because the sources are in the library by now: a failing callback must not
  // be reported as a failed import. run then goes on to close the dialog and return true.
  async function tellImported(ids: string[]): Promise<void> {
    try {
      await onImported?.(ids)
    } catch {
      toast.error(t('modal.linkTopicFailed'))
    }
  }

  async function chooseFiles(): Promise<void> {
    if (isChoosing.current) return
    isChoosing.current = true
    try {
      const files = await pickImportFiles()
      // run catches the errors of the import itself, so the catch below is there for the picker.
      // An empty list means that the user cancelled, and nothing is said.
      if (files.length > 0) await run(() => importFiles(files))
    } catch {
      toast.error(t('modal.importFailed'))
    } finally {
      isChoosing.current = false
    }
  }

  async function importTypedLink(): Promise<void> {
    const isNew = await run(() => importLink(link.trim()), t('modal.networkFailed'))
    // The user may have typed the next link meanwhile.
    if (isNew) setLink((typed) => (typed === link ? '' : typed))
  }

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent closeLabel={t('agent:close')} className="pb-6" {...(busy ? {} : dropTarget)}>
        <DialogHeader>
          <DialogTitle>{t('modal.title')}</DialogTitle>
        </DialogHeader>
        <Tabs value={isOver ? 'file' : tab} onValueChange={setTab} className="flex flex-col gap-5">
          <TabList className="-mx-6 px-6">
            {IMPORT_TABS.map((name) => (
              <Tab key={name} value={name} label={t(`modal.tabs.${name}`)} disabled={busy} />
            ))}
          </TabList>
          <TabPanel value="file" tabIndex={-1} className="h-46">
            <FilePanel busy={busy} isDropTarget={isOver} onChoose={chooseFiles} />
          </TabPanel>
          <TabPanel value="url" tabIndex={-1} className="h-46">
            <LinkPanel link={link} busy={busy} onChange={setLink} onImport={importTypedLink} />
          </TabPanel>
        </Tabs>
      </DialogContent>
    </Dialog>
  )
}

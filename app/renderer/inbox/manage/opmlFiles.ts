// Imports feeds from an OPML file that the user chooses, and exports all feeds to one. Both end in a notice.

import { decodeText, namedEncoding } from '@quillmere/core/decodeText.ts'
import { toast } from 'sonner'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { i18n } from '../../i18n/index.ts'
import { isDesktop, openDialog, readFile, saveDialog, writeTextFile } from '../../platform/index.ts'
import { toastFailure } from './feedActions.ts'

const opmlModule = () => import('./opml.ts')

/** Returns whether the file's feeds are followed now. `folderId` is for those without a folder in the file. */
export async function importFeedsOpml(folderId: string | null): Promise<boolean> {
  if (!isDesktop()) return false
  try {
    const path = await openDialog({ multiple: false, filters: [{ name: 'OPML', extensions: ['opml', 'xml'] }] })
    if (typeof path !== 'string') return false
    const [bytes, { parseOpmlFeeds }] = await Promise.all([readFile(path), opmlModule()])
    const entries = parseOpmlFeeds(decodeText(bytes, namedEncoding('', bytes)))
    if (entries.length === 0) {
      toast.error(i18n.t('feeds:addSource.opmlEmpty'))
      return false
    }
    const count = (await useInboxStore.getState().importFeeds(entries, folderId)).length
    toast.success(count > 0 ? i18n.t('feeds:addSource.imported', { count }) : i18n.t('feeds:addSource.allSubscribed'))
    return true
  } catch (error) {
    toastFailure('addSource.importFailed', error)
    return false
  }
}

export async function exportFeedsOpml(): Promise<void> {
  if (!isDesktop()) return
  try {
    const path = await saveDialog({
      defaultPath: i18n.t('feeds:exportFileName'),
      filters: [{ name: 'OPML', extensions: ['opml'] }],
    })
    if (!path) return
    const { buildOpml } = await opmlModule()
    const { feeds, folders } = useInboxStore.getState()
    await writeTextFile(path, buildOpml(feeds, folders))
    toast.success(i18n.t('feeds:discover.exported'))
  } catch (error) {
    toastFailure('discover.exportFailed', error)
  }
}

// Adds files to the composer: dropped, pasted, or chosen in the system's dialog.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { pickAttachmentFiles, toAttachmentInput } from '../agentClient.ts'
import { addAttachments } from '../attachments/drafts.ts'
import { useAgentStore } from '../useAgentStore.ts'

/**
 * Every file handles its own failure with a toast and an empty array, so one refused file does not
 * reject `Promise.all` and lose the others.
 */
export async function attachFiles(files: FileList): Promise<void> {
  const inputs = await Promise.all(
    [...files].map((file) =>
      toAttachmentInput(file).catch((error) => {
        toast.error(i18n.t('agent:attach.rejected', { name: file.name, reason: messageOf(error) }))
        return []
      }),
    ),
  )
  // `flat` drops the empty arrays that refused files left behind.
  if (inputs.length > 0) addAttachments(inputs.flat())
}

/**
 * A failed pick counts as choosing nothing.
 */
export async function chooseFiles(): Promise<void> {
  const { model } = useAgentStore.getState()
  const paths = await pickAttachmentFiles(model, i18n.t('agent:attach.filterName')).catch(() => [])
  // Both kinds of slash separate folders. A path that ends in one gives an empty name, so the
  // whole path is used.
  if (paths.length > 0) addAttachments(paths.map((path) => ({ name: path.split(/[\\/]/).at(-1) || path, path })))
}

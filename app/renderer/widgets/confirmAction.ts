// Asks the user a yes-or-no question in the system's dialog.

import { i18n } from '../i18n/index.ts'
import { confirmDialog } from '../platform/index.ts'

export function confirmAction(message: string): Promise<boolean> {
  return confirmDialog(message, { okLabel: i18n.t('app:common.ok'), cancelLabel: i18n.t('app:common.cancel') })
}

// A picture from outside can hold the page for hours. The shell then ends the page's process and loads a new page in
// the same window, which starts on the overview.

import { toast } from 'sonner'
import { i18n } from '../i18n/index.ts'
import { closeStoredTabsInFront } from '../wiki/tabs/storedTabs.ts'

/** The window's storage holds this key while a page is open. A page that froze cannot remove it. */
const OPEN_KEY = 'velto.open'

/**
 * Tells the user if this window's last page froze. Any tab in front may have been the reason, and would be drawn again
 * with its layout: they are all closed.
 */
export function tellOfFrozenPage(): () => void {
  if (sessionStorage.getItem(OPEN_KEY) !== null) {
    closeStoredTabsInFront()
    toast.warning(i18n.t('app:frozenPage'), {
      duration: Number.POSITIVE_INFINITY,
      action: { label: i18n.t('app:common.ok'), onClick: () => {} },
    })
  }
  sessionStorage.setItem(OPEN_KEY, 'true')
  const leave = () => sessionStorage.removeItem(OPEN_KEY)
  window.addEventListener('pagehide', leave)
  return () => {
    window.removeEventListener('pagehide', leave)
    leave()
  }
}

// Puts a text on the clipboard and says how that went.

import { toast } from 'sonner'

export async function copyTextWithToast(text: string, copied: string, failed: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text)
    toast.success(copied)
  } catch {
    toast.error(failed)
  }
}

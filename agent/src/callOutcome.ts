// Tells from a tool's receipt whether the call did its work. A call that names several things succeeds for the model,
// which reads the receipt, even if all of them failed; the user only sees the step, which must then show as failed.

import { asRecord, str } from './content.ts'

/** The statuses of a receipt's rows for which nothing was done, in both languages. */
const UNDONE = ['failed', '失败', 'needs_confirm']

/**
 * Returns the outcome of a call from the details that are stored with its result. `error` is also set when only some of
 * the things failed.
 */
export function outcomeOf(details: unknown): { ok: boolean; error?: string } {
  const receipt = asRecord(asRecord(details).result)
  const note = str(receipt.note)
  if (receipt.needs_confirm === true || receipt.status === 'needs_confirm') return { ok: false, error: note }
  const rows = Array.isArray(receipt.results) ? receipt.results.map(asRecord) : []
  const undone = rows.filter(({ status }) => UNDONE.includes(str(status)))
  if (undone.length === 0) return { ok: true }
  // A topic may have been created although nothing could be moved into it.
  const ok = undone.length < rows.length || (receipt.action === 'create' && str(receipt.path) !== '')
  return { ok, error: [...new Set(undone.map(({ reason }) => str(reason) || note))].join('\n') }
}

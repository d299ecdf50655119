// What a tool's receipt says of its success. A call that names several things ends well for the model, which reads the
// receipt, even where all of them failed; the user sees only whether the step has done what it says.

import { asRecord, str } from './content.ts'

/** The statuses of rows for which nothing was done, as the tools write them in either language. */
const UNDONE = ['failed', '失败', 'needs_confirm']

/** `error` tells what went wrong also where only a part did. `details` are those that are stored with the result. */
export function outcomeOf(details: unknown): { ok: boolean; error?: string } {
  const receipt = asRecord(asRecord(details).result)
  const note = str(receipt.note)
  if (receipt.needs_confirm === true || receipt.status === 'needs_confirm') return { ok: false, error: note }
  const rows = Array.isArray(receipt.results) ? receipt.results.map(asRecord) : []
  const undone = rows.filter(({ status }) => UNDONE.includes(str(status)))
  if (undone.length === 0) return { ok: true }
  // A topic may have been made though nothing could be put into it.
  const ok = undone.length < rows.length || (receipt.action === 'create' && str(receipt.path) !== '')
  return { ok, error: [...new Set(undone.map(({ reason }) => str(reason) || note))].join('\n') }
}

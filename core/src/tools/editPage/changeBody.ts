// Every change of a page by `edit_page` goes through here: read, change and check, write, return a receipt. The write
// happens only if the file still holds what was read; otherwise the change is made again on the newer text.

import type { BothLanguages } from '../../language.ts'
import type { RemovedPart } from '../../wiki/folderProtocol.ts'
import { lineAt, splitPage } from '../../wiki/headerLines.ts'
import type { ToolResult } from '../args.ts'
import { collapseModules } from '../modules/moduleFold.ts'
import type { WikiPageInfo } from '../records.ts'
import { toolError } from '../toolError.ts'
import type { PageCall } from './pageCall.ts'
import { bodyWarnings } from './pageChecks.ts'
import { pageLabel } from './pageKinds.ts'

const MAX_ATTEMPTS = 5

export interface StoredBody {
  body: string
  /** Gives new text the line ends of this page. */
  withLineEnds(text: string): string
}

export interface Remarks {
  warnings: readonly string[]
  note(isCommitted: boolean): string
}

export interface ChangedBody extends Remarks {
  body: string
  /** How much of the old body the change removes. */
  removed: RemovedPart
}

/** `change` throws to refuse the change, and may run more than once. The header stays unchanged. */
export async function changeBody(
  action: 'create' | 'edit',
  page: WikiPageInfo,
  call: PageCall,
  change: (stored: StoredBody) => ChangedBody | Promise<ChangedBody>,
): Promise<ToolResult> {
  const { app } = call
  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt++) {
    const before = await app.readWikiPage(page.rel)
    const { head, body } = splitPage(before)
    const lineEnd = lineAt(body, 0).end || lineAt(head, 0).end
    const withLineEnds = (text: string) => (lineEnd === '\r\n' ? text.replace(/\r?\n/g, lineEnd) : text)
    const changed = await change({ body, withLineEnds })
    // In a page without a header, a body that begins with "---" could be read as one and disappear from the editor.
    const wouldBeHeader = splitPage(head + changed.body).head.trimEnd() !== head.trimEnd()
    const after = head + (wouldBeHeader ? withLineEnds('\n') : '') + changed.body
    if (await app.writeWikiPage(page.rel, after, before, changed.removed)) {
      return receipt(action, page, after, call, changed)
    }
  }
  throw toolError(call.lang, {
    zh: `「${page.title}」一直在被改动（多半是用户正在输入），本次没有改任何东西。稍等一下，重新读一遍这一页再试。`,
    en: `"${page.title}" keeps changing (most likely the user is typing in it). Nothing was changed. Wait a moment, read the page again and retry.`,
  })
}

/** `text` is the page as it is stored now. */
export async function receipt(
  action: 'create' | 'edit',
  page: WikiPageInfo,
  text: string,
  { world, lang, notCommittedNote }: PageCall,
  remarks: Remarks,
): Promise<ToolResult> {
  const notCommitted = await notCommittedNote([page.rel])
  const { head, body } = splitPage(text)
  const warnings = [...remarks.warnings, ...bodyWarnings(page, collapseModules(body).text, world.pages, lang)]
  return {
    action,
    page: page.title,
    kind: pageLabel(page.type, lang),
    path: page.rel,
    frontmatter: head,
    committed: notCommitted === null,
    ...(warnings.length > 0 && { warnings }),
    note: notCommitted === null ? remarks.note(true) : `${remarks.note(false).trimEnd()} ${notCommitted}`,
  }
}

/** Returns the end of a note's sentence: ", committed", or nothing. */
export function andCommitted(isCommitted: boolean): BothLanguages {
  return isCommitted ? { zh: '，已提交', en: ' and committed it' } : { zh: '', en: '' }
}

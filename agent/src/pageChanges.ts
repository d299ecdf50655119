// Reads from a tool's receipt which pages the call changed. They become the cards under the assistant's answer.

import type { PageChange } from '@quillmere/core/agent/protocol.ts'
import type { ToolArgs } from '@quillmere/core/tools/args.ts'
import { asRecord, cutAt, str } from './content.ts'

type Receipt = Record<string, unknown>

const ANCHOR_MAX_CHARS = 80
/** The part of a link that the page does not show: all up to its alias, or the whole of a citation. */
const HIDDEN_TARGET = /\[\[(?:[^\]|]*\||(?:book|feed):[^\]]*)|\]\([^)]*\)/g

export function pageChangesOf(tool: string, args: ToolArgs, result: unknown): PageChange[] {
  if (tool === 'edit_page') return changedPages(args, asRecord(result))
  return tool === 'manage_topics' ? createdTopics(asRecord(result)) : []
}

/** Takes the details that are stored with a tool's result. A deleted page gets no card, since it cannot be opened. */
export function cardsOf(details: unknown): PageChange[] {
  const { pageChanges } = asRecord(details)
  return Array.isArray(pageChanges) ? pageChanges.filter((change) => change && change.action !== 'delete') : []
}

/** Returns the first words of the new text as the page shows them. A click on the card looks for them. */
export function anchorOf(args: ToolArgs): string | undefined {
  if (args.rewrite === true || str(args.module)) return undefined
  const line = str(args.new_text).split('\n').map(withoutMarkup).find(Boolean)
  return line && cutAt(line, ANCHOR_MAX_CHARS)
}

function withoutMarkup(line: string): string {
  return line
    .replace(/\s\^[\w-]+\s*$/, '')
    .replace(/^[#>\-*+\d.\s]+/, '')
    .replace(HIDDEN_TARGET, '')
    .replace(/[*_`[\]]/g, '')
    .trim()
}

function changedPages(args: ToolArgs, receipt: Receipt): PageChange[] {
  const [path, action, date, kind] = [str(receipt.path), str(receipt.action), str(receipt.date), str(receipt.kind)]
  if (!path) return []
  const isBriefing = date && !action
  if (isBriefing) {
    return [{ action: receipt.overwritten ? 'edit' : 'create', path, title: date, kind: str(args.kind) || '速递' }]
  }
  if (action !== 'create' && action !== 'edit' && action !== 'delete') return []
  const title = str(receipt.page) || str(args.title)
  const anchor = action === 'edit' && anchorOf(args)
  return [{ action, path, title, ...(kind && { kind }), ...(anchor && { anchor }) }]
}

function createdTopics(receipt: Receipt): PageChange[] {
  if (receipt.action !== 'create') return []
  const rows: unknown[] = [receipt.results, receipt.rows].find(Array.isArray) ?? []
  const created = str(receipt.path) ? [receipt] : rows.map(asRecord).filter((row) => row.status === 'created')
  return created
    .filter((row) => str(row.path))
    .map((row) => ({ action: 'create', path: str(row.path), title: str(row.topic), kind: '主题' }))
}

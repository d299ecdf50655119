// The to-do list is a markdown file of the user's own. Its task lines are read into fields; every other line, and every
// task that was not changed, is written back byte for byte.

import { openFenceAfter } from '@quillmere/core/wiki/codeFences.ts'
import { WIKI_LINK_INNER } from '@quillmere/core/wikiMarkup.ts'

export const TODO_FILE_REL = '待办.md'

const BY_TOPIC_MARKER = '#随主题'
const TODO_TASK_RE = /^([-*+])[ \t]+\[([ xX])\](?=[ \t]|$)/
// The patterns look behind rather than match the blanks before: that would take seconds on a line with thousands of
// them.
const TODO_BY_TOPIC_RE = new RegExp(`(?<=^|[ \\t])${BY_TOPIC_MARKER}$`)
const TODO_DONE_DATE_RE = /(?<=^|[ \t])✅\uFE0F?[ \t]*(\d{4}-\d{2}-\d{2})$/
const TODO_LINK_RE = new RegExp(`(?<=^|[ \\t])\\[\\[(${WIKI_LINK_INNER})\\]\\]$`)

export interface TodoFields {
  text: string
  /** The text between the brackets of the wiki link at the end of the task. */
  link: string | null
  /** The day on which the task was checked off, as YYYY-MM-DD. */
  doneDate: string | null
  /** True if the task was checked off because its topic was answered. */
  viaTopic: boolean
  done: boolean
}

export interface TaskLine {
  kind: 'todo'
  id: string
  fields: TodoFields
  bullet: string
  raw: string
  eol: string
}

export type TodoLine = TaskLine | { kind: 'other'; raw: string; eol: string }

export interface TodoFile {
  /** A file that ends with a line break has an empty last line, whose `eol` is empty. */
  lines: readonly TodoLine[]
  /** The line break for new lines. */
  eol: string
  bom: string
}

let lastId = 0

export function freshTodoId(): string {
  return `todo-${++lastId}`
}

/** Parses the file. A task keeps the id that a task with the same line had in `previous`. */
export function parseTodoFile(text: string, previous?: TodoFile): TodoFile {
  const bom = text.startsWith('\uFEFF') ? '\uFEFF' : ''
  const pieces = text.slice(bom.length).split(/(\r?\n)/)
  const known = Map.groupBy(previous?.lines.filter(isTask) ?? [], ({ raw }) => raw)
  const lines: TodoLine[] = []
  let fence: string | undefined
  for (let i = 0; i < pieces.length; i += 2) {
    const [raw, eol] = [pieces[i] ?? '', pieces[i + 1] ?? '']
    const task = fence === undefined ? parseTask(raw) : null
    fence = openFenceAfter(fence, raw)
    if (task) lines.push({ kind: 'todo', id: known.get(raw)?.shift()?.id ?? freshTodoId(), ...task, raw, eol })
    else lines.push({ kind: 'other', raw, eol })
  }
  return { lines, eol: pieces[1] ?? '\n', bom }
}

export function serializeTodoFile({ bom, lines }: TodoFile): string {
  return bom + lines.map(({ raw, eol }) => raw + eol).join('')
}

/** Takes the link, the date and the marker off the end of a task, in any order, each once. */
export function parseTodoTail(tail: string): Omit<TodoFields, 'done'> {
  let rest = tail.trimEnd()
  const taken = new Map<RegExp, string>()
  function take(pattern: RegExp): boolean {
    const match = taken.has(pattern) ? null : pattern.exec(rest)
    if (!match) return false
    taken.set(pattern, match[1] ?? '')
    rest = rest.slice(0, match.index).trimEnd()
    return true
  }
  while ([TODO_BY_TOPIC_RE, TODO_DONE_DATE_RE, TODO_LINK_RE].some(take));
  return {
    text: rest.trim(),
    link: taken.get(TODO_LINK_RE) ?? null,
    doneDate: taken.get(TODO_DONE_DATE_RE) ?? null,
    viaTopic: taken.has(TODO_BY_TOPIC_RE),
  }
}

export function serializeTodoLine({ text, link, doneDate, viaTopic, done }: TodoFields, bullet = '-'): string {
  const parts = [text, link && `[[${link}]]`, doneDate && `✅ ${doneDate}`, viaTopic && BY_TOPIC_MARKER]
  return [bullet, done ? '[x]' : '[ ]', ...parts.filter(Boolean)].join(' ')
}

/** Inserts the task before the first task, else at the end; but never into a code fence that the file leaves open. */
export function insertTodoLine(file: TodoFile, id: string, fields: TodoFields): TodoFile {
  const { lines, eol } = file
  const task: TaskLine = { kind: 'todo', id, fields, bullet: '-', raw: serializeTodoLine(fields), eol }
  const firstTask = lines.findIndex(isTask)
  const at = firstTask >= 0 ? firstTask : unclosedFenceAt(lines)
  if (at >= 0) return { ...file, lines: lines.toSpliced(at, 0, task) }
  const last = lines.at(-1)
  if (!last || (last.raw === '' && last.eol === '')) return { ...file, lines: lines.toSpliced(-1, 0, task) }
  return { ...file, lines: [...lines.slice(0, -1), { ...last, eol }, { ...task, eol: '' }] }
}

/**
 * Returns the file with the changed task. Null when no task has this id; `file` itself when the line would stay as it
 * is.
 */
export function patchTodoLine(file: TodoFile, id: string, changed: Partial<TodoFields>): TodoFile | null {
  const at = indexOfTask(file, id)
  const line = file.lines[at]
  if (!line || !isTask(line)) return null
  const fields = { ...line.fields, ...changed }
  const raw = serializeTodoLine(fields, line.bullet)
  return raw === line.raw ? file : { ...file, lines: file.lines.with(at, { ...line, fields, raw }) }
}

/** Returns the file without the task. Null when no task has this id. */
export function removeTodoLine(file: TodoFile, id: string): TodoFile | null {
  const at = indexOfTask(file, id)
  if (at < 0) return null
  const lines = file.lines.toSpliced(at, 1)
  const newLast = file.lines[at]?.eol === '' ? lines.at(-1) : undefined
  return { ...file, lines: newLast ? lines.with(-1, { ...newLast, eol: '' }) : lines }
}

export function isTask(line: TodoLine): line is TaskLine {
  return line.kind === 'todo'
}

function indexOfTask({ lines }: TodoFile, id: string): number {
  return lines.findIndex((line) => isTask(line) && line.id === id)
}

function parseTask(raw: string): Pick<TaskLine, 'fields' | 'bullet'> | null {
  const [head, bullet = '-', box] = TODO_TASK_RE.exec(raw) ?? []
  if (head === undefined) return null
  const fields = { ...parseTodoTail(raw.slice(head.length)), done: box !== ' ' }
  return fields.text || fields.link ? { fields, bullet } : null
}

function unclosedFenceAt(lines: readonly TodoLine[]): number {
  let fence: string | undefined
  let openedAt = -1
  for (const [at, { raw }] of lines.entries()) {
    if (fence === undefined) openedAt = at
    fence = openFenceAfter(fence, raw)
  }
  return fence === undefined ? -1 : openedAt
}

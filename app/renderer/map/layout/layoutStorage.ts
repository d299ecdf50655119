// Where the nodes of each wiki folder's map stand, and in which group each was when it got there. Two settings hold
// this for all folders. One that cannot be understood is never overwritten.

import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { readSetting, saveSetting } from '../../db/settings.ts'
import { i18n } from '../../i18n/index.ts'
import { finishBeforeEnding } from '../../platform/ending.ts'
import type { Point } from '../mapBoxes.ts'

type Folders<Value> = Record<string, Record<string, Value>>

interface SettingForm<Value> {
  key: string
  invalidText: 'map:storage.invalidLayout' | 'map:storage.invalidGroups'
  isValue(value: unknown): value is Value
  areEqual(a: Value, b: Value): boolean
}

/** A write reads, changes and writes its row, so nothing may come in between. */
const inTurn = serialQueue()

export const {
  parse: parseStoredLayout,
  read: readRootLayout,
  save: saveRootLayout,
} = settingByFolder<Point>({
  key: 'wiki_graph_layout_v4',
  invalidText: 'map:storage.invalidLayout',
  isValue: (value): value is Point => isRecord(value) && Number.isFinite(value.x) && Number.isFinite(value.y),
  areEqual: (a, b) => a.x === b.x && a.y === b.y,
})

export const {
  parse: parseStoredGroups,
  read: readRootGroups,
  save: saveRootGroups,
} = settingByFolder<string>({
  key: 'wiki_graph_groups_v1',
  invalidText: 'map:storage.invalidGroups',
  isValue: (value) => typeof value === 'string',
  areEqual: (a, b) => a === b,
})

function settingByFolder<Value>({ key, invalidText, isValue, areEqual }: SettingForm<Value>) {
  /** The row of a large wiki has more than a megabyte, and nearly always says what it said last time. */
  let last: { text: string | null; folders: Folders<Value> } = { text: null, folders: {} }

  function parse(text: string | null): Folders<Value> {
    const folders: unknown = text === null ? {} : JSON.parse(text)
    const isEntry = (entry: unknown) => isRecord(entry) && Object.values(entry).every(isValue)
    if (!isRecord(folders) || !Object.values(folders).every(isEntry)) throw new Error(i18n.t(invalidText))
    return folders as Folders<Value>
  }

  async function readFolders(): Promise<Folders<Value>> {
    const text = await readSetting(key)
    if (text !== last.text) last = { text, folders: parse(text) }
    return last.folders
  }

  /** Sees every write that was asked for before it. */
  function read(root: string): Promise<Map<string, Value>> {
    return inTurn(async () => new Map(Object.entries((await readFolders())[root] ?? {})))
  }

  /** Lays `values` over the folder's; with `prune`, only `ids` are kept. Writes nothing when nothing changes. */
  function save(root: string, values: ReadonlyMap<string, Value>, ids: readonly string[], prune: boolean) {
    // A point that is not finite would be written as null, and make the row unreadable for every folder.
    const given = [...values].filter(([, value]) => isValue(value))
    const write = inTurn(async () => {
      const folders = await readFolders()
      const stored = folders[root] ?? {}
      const wanted = prune ? new Set(ids) : null
      const entries = [...new Map([...Object.entries(stored), ...given])].filter(([id]) => wanted?.has(id) ?? true)
      const isStored = ([id, value]: [string, Value]) => stored[id] !== undefined && areEqual(stored[id], value)
      if (entries.length === Object.keys(stored).length && entries.every(isStored)) return
      const changed = { ...folders, [root]: Object.fromEntries(entries) }
      const text = JSON.stringify(changed)
      await saveSetting(key, text)
      last = { text, folders: changed }
    })
    return write.finally(finishBeforeEnding(() => write))
  }

  return { parse, read, save }
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

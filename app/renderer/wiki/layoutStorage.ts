// Stores where the nodes of each wiki folder's map stand, and in which group each was when it got there. Two settings
// contain this for all folders. A setting whose text cannot be read, as from a newer version, is never overwritten.

import { isRecord } from '@quillmere/core/isRecord.ts'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { readSetting, saveSetting } from '../db/settings.ts'
import { i18n } from '../i18n/index.ts'
import { awaitedByEnding } from '../platform/ending.ts'

type Point = { x: number; y: number }

export interface StoredLayout {
  positions: ReadonlyMap<string, Point>
  /** The key of a topic's group is a kind, a colon and the topic's id. */
  groups: ReadonlyMap<string, string>
}

type Folders<Value> = ReadonlyMap<string, ReadonlyMap<string, Value>>

interface SettingForm<Value> {
  key: string
  invalidText: 'map:storage.invalidLayout' | 'map:storage.invalidGroups'
  isValue(value: unknown): value is Value
  areEqual(a: Value, b: Value): boolean
}

/** Writes take turns: each reads, changes and writes its row, so nothing may come in between. */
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

export async function readStoredLayout(root: string): Promise<StoredLayout> {
  const [positions, groups] = await Promise.all([readRootLayout(root), readRootGroups(root)])
  return { positions, groups }
}

function settingByFolder<Value>({ key, invalidText, isValue, areEqual }: SettingForm<Value>) {
  /**
   * The row as it was read last. That of a large wiki has more than a megabyte, and nearly always says what it said
   * last time.
   */
  let last: { text: string | null; folders: Folders<Value> } = { text: null, folders: new Map() }

  function tableOf<Entry>(json: unknown, readEntry: (entry: unknown) => Entry | undefined): Map<string, Entry> {
    if (!isRecord(json)) throw new Error(i18n.t(invalidText))
    const table = new Map<string, Entry>()
    for (const name of Object.keys(json)) {
      const entry = readEntry(json[name])
      if (entry === undefined) throw new Error(i18n.t(invalidText))
      table.set(name, entry)
    }
    return table
  }

  function parse(text: string | null): Folders<Value> {
    const readFolder = (folder: unknown) => tableOf(folder, (value) => (isValue(value) ? value : undefined))
    return tableOf(JSON.parse(text ?? '{}'), readFolder)
  }

  async function readFolders(): Promise<Folders<Value>> {
    const text = await readSetting(key)
    if (text !== last.text) last = { text, folders: parse(text) }
    return last.folders
  }

  /** Reads the folder's values, with every write that was asked for before. */
  function read(root: string): Promise<ReadonlyMap<string, Value>> {
    return inTurn(async () => (await readFolders()).get(root) ?? new Map())
  }

  /**
   * Lays `values` over those of the folder; with `prune`, only `ids` are kept. Writes nothing when nothing changes.
   * `values` is read when its turn comes, so it must not be changed afterwards.
   */
  function save(root: string, values: ReadonlyMap<string, Value>, ids: readonly string[], prune: boolean) {
    const write = inTurn(async () => {
      const folders = await readFolders()
      const entry = new Map(folders.get(root))
      let hasChanged = false
      for (const [id, value] of values) {
        const stored = entry.get(id)
        // A point that is not finite would be written as null, and make the row unreadable for every folder.
        if (!isValue(value) || (stored !== undefined && areEqual(stored, value))) continue
        entry.set(id, value)
        hasChanged = true
      }
      const vanished = prune ? new Set(entry.keys()).difference(new Set(ids)) : new Set<string>()
      for (const id of vanished) entry.delete(id)
      if (!hasChanged && vanished.size === 0) return

      const changed = new Map(folders).set(root, entry)
      const text = jsonOf(changed, (folder) => jsonOf(folder, JSON.stringify))
      await saveSetting(key, text)
      last = { text, folders: changed }
    })
    return awaitedByEnding(write)
  }

  return { parse, read, save }
}

/** Writes the JSON text directly: an object with 15,000 keys is slow to build. */
function jsonOf<Entry>(table: ReadonlyMap<string, Entry>, write: (entry: Entry) => string): string {
  return `{${Array.from(table, ([name, entry]) => `${JSON.stringify(name)}:${write(entry)}`).join(',')}}`
}

// Merges an interactive module that both sides changed: its code line by line, and the rest by attribute.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { sourceKey } from '@quillmere/core/wikiModuleFence.ts'
import type { Versions } from '../../wiki/review/mergeLists.ts'
import { mergedValue } from './mergeContainers.ts'
import { mergeLines } from './mergeLines.ts'

type Attrs = Record<string, unknown>

/** Attributes without words. Where both sides changed one, the user's value stays. */
const SETTINGS = new Set(['state', 'layout', 'width'])

/**
 * Returns null when words would be lost unless both versions stay. A review never goes back on the module's state, which
 * the module sets by itself.
 */
export function mergeModule({ base, ours, theirs }: Versions<EditorNode>, isReview: boolean): EditorNode | null {
  const versions = { base: { ...base.attrs }, ours: { ...ours.attrs }, theirs: { ...theirs.attrs } }
  const { format } = versions.ours
  // Lines of HTML among those of a component would be no program.
  if (format !== versions.theirs.format) return null
  const { merged, changedByBoth } = mergeByName(versions)
  for (const name of changedByBoth) {
    if (SETTINGS.has(name)) continue
    const both = { base: versions.base[name], ours: versions.ours[name], theirs: versions.theirs[name] }
    const value = name === sourceKey(format) ? mergeCode(both) : name === 'texts' ? mergeTexts(both) : null
    if (value === null) return null
    merged[name] = value
  }
  return { ...ours, attrs: isReview ? { ...merged, state: versions.ours.state } : merged }
}

function mergeByName({ base, ours, theirs }: Versions<Attrs>): { merged: Attrs; changedByBoth: string[] } {
  const names = Object.keys({ ...theirs, ...ours })
  const isChanged = (value: unknown, old: unknown) => JSON.stringify(value) !== JSON.stringify(old)
  return {
    merged: Object.fromEntries(names.map((name) => [name, mergedValue(base[name], ours[name], theirs[name])])),
    changedByBoth: names.filter(
      (name) =>
        isChanged(ours[name], base[name]) && isChanged(theirs[name], base[name]) && isChanged(ours[name], theirs[name]),
    ),
  }
}

function mergeCode({ base, ours, theirs }: Versions<unknown>): string | null {
  // The last line of the code has no line break, but is the same line when another one follows it.
  const merged = mergeLines({ base: `${base}\n`, ours: `${ours}\n`, theirs: `${theirs}\n` })
  return merged === null ? null : merged.slice(0, -1)
}

/** Merges the texts that were changed inside the running module. */
function mergeTexts({ base, ours, theirs }: Versions<unknown>): Attrs | null {
  const { merged, changedByBoth } = mergeByName({ base: Object(base), ours: Object(ours), theirs: Object(theirs) })
  return changedByBoth.length === 0 ? merged : null
}

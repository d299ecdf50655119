// Typed text that could not reach its file: the write failed, or the file had changed and the user has not yet chosen
// a version. It waits in the database, so it outlives its view and the application, until its page is opened again.

import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { readSetting, saveSetting } from '../db/settings.ts'
import { useWikiStore } from './useWikiStore.ts'

const SETTING = 'wiki_kept_texts'

export interface KeptText {
  root: string
  rel: string
  /** The whole page as the user left it. */
  text: string
  /** The version of the file that it was made from. */
  base: string
}

const inTurn = serialQueue()
let known: readonly KeptText[] | undefined

export function findKeptText(root: string, rel: string): Promise<KeptText | undefined> {
  return inTurn(async () => (await allKept()).find((kept) => kept.root === root && kept.rel === rel))
}

/** Never fails: when the database cannot be written, the text is at least kept while the application runs. */
export function keepText(kept: KeptText): Promise<void> {
  return changeKept((all) => [...without(all, kept.root, kept.rel), kept])
}

export function forgetKeptText(root: string, rel: string): Promise<void> {
  return changeKept((all) => without(all, root, rel))
}

/** Lets kept texts follow their pages to new paths. Answers the way to stop. */
export function moveKeptTextsWithPages(): () => void {
  return useWikiStore.subscribe(({ lastRelMoves }, before) => {
    if (!lastRelMoves || lastRelMoves === before.lastRelMoves) return
    const { root, moves } = lastRelMoves
    void changeKept((all) =>
      all.map((kept) => {
        const move = kept.root === root && moves.find(({ from }) => from === kept.rel)
        return move ? { ...kept, rel: move.to } : kept
      }),
    )
  })
}

function changeKept(change: (all: readonly KeptText[]) => readonly KeptText[]): Promise<void> {
  return inTurn(async () => {
    const before = await allKept()
    known = change(before)
    if (known.length === before.length && known.every((kept, place) => kept === before[place])) return
    await saveSetting(SETTING, JSON.stringify(known)).catch((error: unknown) =>
      console.error('[wiki] could not store unsaved text:', error),
    )
  })
}

async function allKept(): Promise<readonly KeptText[]> {
  try {
    known ??= JSON.parse((await readSetting(SETTING)) ?? '[]') as KeptText[]
    return known
  } catch (error) {
    console.error('[wiki] could not read unsaved texts:', error)
    return []
  }
}

function without(all: readonly KeptText[], root: string, rel: string): KeptText[] {
  return all.filter((kept) => kept.root !== root || kept.rel !== rel)
}

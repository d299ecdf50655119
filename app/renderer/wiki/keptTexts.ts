// Typed text that could not reach its file: the write failed, or the file had changed and the user has not yet chosen
// a version. It waits in the database, so it outlives its view and the application, until its page is opened again.

import { isSameList } from '@quillmere/core/isSameList.ts'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { readSetting, saveSetting } from '../db/settings.ts'
import { finishBeforeEnding } from '../platform/ending.ts'
import { useWikiStore } from './useWikiStore.ts'
import { listTree, readFile } from './wikiService.ts'

const SETTING = 'wiki_kept_texts'

export interface KeptText {
  root: string
  rel: string
  /** The whole page as the user left it. */
  text: string
  /** The version of the file that the text was made from. */
  base: string
}

type Change = (all: readonly KeptText[]) => readonly KeptText[]

const inTurn = serialQueue()
/**
 * The kept texts; undefined until the database has been read. Nothing is stored before: it would replace texts of other
 * pages.
 */
let known: readonly KeptText[] | undefined
/** The changes made since the start, as long as the database could not be read. */
let unreadChanges: Change[] = []
/** False while the database lacks a change, as on a full disk. */
let isStored = true
finishBeforeEnding(() => isStored || changeKept((all) => all))

export async function findKeptText(root: string, rel: string): Promise<KeptText | undefined> {
  const ofRel = (await inTurn(allKept)).filter((kept) => kept.rel === rel)
  return ofRel.find((kept) => kept.root === root) ?? takeOverFromMovedFolder(root, ofRel)
}

export async function keptTextsIn(root: string): Promise<KeptText[]> {
  return (await inTurn(allKept)).filter((kept) => kept.root === root)
}

/** Returns true while a kept text is only in memory, and would be lost at the application's end. */
export function isKeptTextInMemoryOnly(): boolean {
  return !isStored && applyAll(unreadChanges, known ?? []).length > 0
}

/**
 * Keeps a text, and never fails: when the database cannot be written, the text is at least kept while the application
 * runs.
 */
export function keepText(kept: KeptText): Promise<void> {
  return changeKept((all) => [...without(all, kept.root, kept.rel), kept])
}

export function forgetKeptText(root: string, rel: string): Promise<void> {
  return changeKept((all) => without(all, root, rel))
}

/** Forgets only this text. The page may have been made again since it was found, and have other unsaved text. */
export function forgetFoundText(found: KeptText): Promise<void> {
  return changeKept((all) => all.filter((kept) => kept !== found))
}

/** Lets kept texts follow their pages to new paths. Returns the function that stops this. */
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

/**
 * Returns a text from a wiki folder that is gone, if this folder has a page of the same path and text: the user has
 * moved the folder.
 */
async function takeOverFromMovedFolder(root: string, ofRel: readonly KeptText[]): Promise<KeptText | undefined> {
  for (const kept of ofRel) {
    const isSamePage = kept.base === (await readFile(root, kept.rel).catch(() => null))
    if (!isSamePage || (await listTree(kept.root).catch(() => null))) continue
    const moved = { ...kept, root }
    await changeKept((all) => [...without(all, kept.root, kept.rel), moved])
    return moved
  }
}

function changeKept(change: Change): Promise<void> {
  return inTurn(async () => {
    const before = await allKept()
    if (!known) {
      unreadChanges.push(change)
      isStored = false
      return
    }
    known = change(before)
    if (isStored && isSameList(known, before)) return
    try {
      await saveSetting(SETTING, JSON.stringify(known))
      isStored = true
    } catch (error) {
      console.error('[wiki] could not store unsaved text:', error)
      isStored = false
    }
  })
}

async function allKept(): Promise<readonly KeptText[]> {
  if (known) return known
  try {
    known = applyAll(unreadChanges, JSON.parse((await readSetting(SETTING)) ?? '[]'))
    unreadChanges = []
    return known
  } catch (error) {
    console.error('[wiki] could not read unsaved texts:', error)
    return applyAll(unreadChanges, [])
  }
}

function applyAll(changes: readonly Change[], all: readonly KeptText[]): readonly KeptText[] {
  return changes.reduce((changed, change) => change(changed), all)
}

function without(all: readonly KeptText[], root: string, rel: string): KeptText[] {
  return all.filter((kept) => kept.root !== root || kept.rel !== rel)
}

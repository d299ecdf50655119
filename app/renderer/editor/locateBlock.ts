// Scrolls to the paragraph that a citation points at, and flashes it.

import { isListNodeType } from '@quillmere/core/wiki/editorNode.ts'
import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { useEffect, useEffectEvent } from 'react'
import type { LocateRequest } from './editorProps.ts'

const LOCATE_TRIES = 4
const LOCATE_RETRY_MS = 200
const LOCATE_FLASH_MS = 1500
const FLASH = { backgroundColor: 'color-mix(in srgb, var(--warning) 20%, transparent)', borderRadius: '4px' }

/**
 * Scrolls to the block, and returns false if it is not found. Blocks inside quotes, containers and tables have no ids.
 */
export function scrollToBlock(editor: Editor, blockId: string): boolean {
  const pos = findBlock(editor.state.doc, blockId)
  const element = pos === null ? null : editor.view.nodeDOM(pos)
  if (!(element instanceof HTMLElement)) return false
  keepInView(element)
  // The flash is no class: the editor takes any change of its elements for an edit, and draws them anew without it.
  element.animate([FLASH, { ...FLASH, offset: 0.8 }, { borderRadius: FLASH.borderRadius }], LOCATE_FLASH_MS)
  return true
}

/**
 * Keeps the block in view for as long as it flashes, unless the user takes over. A page that has just opened still
 * moves: its column widens for a review's notes, pictures arrive.
 */
function keepInView(element: HTMLElement): void {
  const following = new AbortController()
  const stop = () => following.abort()
  const options = { capture: true, passive: true, signal: following.signal }
  for (const type of ['wheel', 'pointerdown', 'keydown']) window.addEventListener(type, stop, options)
  setTimeout(stop, LOCATE_FLASH_MS)

  function follow(lastTop?: number): void {
    if (following.signal.aborted || !element.isConnected) return
    const top = unscrolledTop(element)
    if (top !== lastTop) element.scrollIntoView({ block: 'center', behavior: 'smooth' })
    requestAnimationFrame(() => follow(top))
  }
  follow()
}

function unscrolledTop({ offsetTop, offsetParent }: HTMLElement): number {
  return offsetTop + (offsetParent instanceof HTMLElement ? unscrolledTop(offsetParent) : 0)
}

export function findBlock(doc: Node, blockId: string): number | null {
  let found: number | null = null
  doc.descendants((node, pos) => {
    if (found === null && node.isTextblock && node.attrs.blockId === blockId) found = pos
    return found === null && isListNodeType(node.type.name)
  })
  return found
}

export function useLocateBlock(editor: Editor, locate: LocateRequest | null | undefined, onLocated?: () => void): void {
  const finish = useEffectEvent(() => onLocated?.())
  const { blockId, seq } = locate ?? {}

  useEffect(() => {
    if (blockId === undefined || seq === undefined) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const attempt = (triesLeft: number) => {
      if (editor.isDestroyed) return
      if (scrollToBlock(editor, blockId) || triesLeft === 1) finish()
      else timer = setTimeout(attempt, LOCATE_RETRY_MS, triesLeft - 1)
    }
    attempt(LOCATE_TRIES)
    return () => clearTimeout(timer)
  }, [editor, blockId, seq])
}

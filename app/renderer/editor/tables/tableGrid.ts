// Finds the table under the pointer, and the places of its rows and columns on the screen.

import type { Editor } from '@tiptap/core'
import { cellAround, TableMap } from '@tiptap/pm/tables'
import { useEffect, useState } from 'react'
import { isTable } from './tableSelection.ts'

/** The time for the pointer to get from the table to a handle. */
const TABLE_HOVER_GRACE_MS = 200

export interface GridLine {
  start: number
  size: number
}

/** The places of a table's lines in pixels, from the top left of the editor's content column. */
export interface TableGrid {
  pos: number
  top: number
  left: number
  width: number
  height: number
  rows: GridLine[]
  cols: GridLine[]
}

export function useHoveredTable(editor: Editor, container: HTMLElement): number | null {
  const [pos, setPos] = useState<number | null>(null)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    function clearSoon(): void {
      clearTimeout(timer)
      timer = setTimeout(setPos, TABLE_HOVER_GRACE_MS, null)
    }
    function onMouseMove({ target }: MouseEvent): void {
      clearTimeout(timer)
      if (!(target instanceof Element) || target.closest('[data-table-controls]')) return
      const hovered = tablePosAt(editor, target)
      if (hovered === null) clearSoon()
      else setPos(hovered)
    }
    container.addEventListener('mousemove', onMouseMove)
    container.addEventListener('mouseleave', clearSoon)
    return () => {
      clearTimeout(timer)
      container.removeEventListener('mousemove', onMouseMove)
      container.removeEventListener('mouseleave', clearSoon)
    }
  }, [editor, container])
  return pos
}

function tablePosAt({ view, state }: Editor, target: Element): number | null {
  const cell = target.closest('table')?.querySelector('td, th')
  // A table that a review shows as removed is only a picture of one.
  if (!cell || !view.dom.contains(cell) || cell.closest('[contenteditable="false"]')) return null
  return cellAround(state.doc.resolve(view.posAtDOM(cell, 0)))?.before(-1) ?? null
}

/** Returns the places of the table's lines. Measures at most once a frame, and only while there is a table. */
export function useTableGrid(editor: Editor, container: HTMLElement, pos: number | null): TableGrid | null {
  const [grid, setGrid] = useState<TableGrid | null>(null)
  useEffect(() => {
    if (pos === null) return
    let frame = 0
    const measureSoon = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => {
        const measured = measureTableGrid(editor, container, pos)
        setGrid((before) => (JSON.stringify(before) === JSON.stringify(measured) ? before : measured))
      })
    }
    const observer = new ResizeObserver(measureSoon)
    observer.observe(container)
    container.addEventListener('scroll', measureSoon, true)
    editor.on('transaction', measureSoon)
    measureSoon()
    return () => {
      cancelAnimationFrame(frame)
      observer.disconnect()
      container.removeEventListener('scroll', measureSoon, true)
      editor.off('transaction', measureSoon)
    }
  }, [editor, container, pos])
  return grid?.pos === pos ? grid : null
}

export function measureTableGrid({ view, state }: Editor, container: HTMLElement, pos: number): TableGrid | null {
  const node = pos < state.doc.content.size ? state.doc.nodeAt(pos) : null
  const frame = isTable(node) ? view.nodeDOM(pos) : null
  const table = frame instanceof Element ? (frame.querySelector('table') ?? frame) : null
  if (!node || !(frame instanceof Element) || !(table instanceof HTMLTableElement)) return null

  const { map, width, height } = TableMap.get(node)
  const xEdges: number[] = []
  const yEdges: number[] = []
  const cells = [...table.rows].flatMap((row) => [...row.cells])
  const measured = new Set<number>()
  // Cells come in the same order in the page and in the map, where a cell that spans is listed more than once.
  for (const [place, offset] of map.entries()) {
    const cell = measured.has(offset) ? undefined : cells[measured.size]
    if (!cell) continue
    measured.add(offset)
    const [row, column] = [Math.floor(place / width), place % width]
    const rect = cell.getBoundingClientRect()
    xEdges[column] ??= rect.left
    xEdges[column + cell.colSpan] ??= rect.right
    yEdges[row] ??= rect.top
    yEdges[row + cell.rowSpan] ??= rect.bottom
  }

  const origin = container.getBoundingClientRect()
  const whole = table.getBoundingClientRect()
  // A wide table scrolls inside its frame: the controls keep to what can be seen.
  const seen = frame.getBoundingClientRect()
  return {
    pos,
    top: whole.top - origin.top,
    left: seen.left - origin.left,
    width: Math.min(whole.width, seen.width),
    height: whole.height,
    rows: linesBetween(yEdges, height, whole.top, whole.bottom, origin.top),
    cols: linesBetween(xEdges, width, whole.left, whole.right, origin.left),
  }
}

/**
 * Returns the lines between the edges. An inner edge that no cell has measured is taken to lie on the edge before it.
 */
function linesBetween(edges: number[], count: number, first: number, last: number, origin: number): GridLine[] {
  edges[count] ??= last
  let start = edges[0] ?? first
  return Array.from({ length: count }, (_, index) => {
    const end = edges[index + 1] ?? start
    const line = { start: start - origin, size: end - start }
    start = end
    return line
  })
}

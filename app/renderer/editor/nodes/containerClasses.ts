// The looks of ":::" containers, in the editor and in the read-only view.

import { gridColumnCount } from '@quillmere/core/wiki/containers.ts'

/** The classes of each kind of container. `page-container` spaces the blocks inside; see pageText.css. */
export const WIKI_CONTAINER_CLASSES: Readonly<Record<string, string>> = {
  card: 'page-container min-w-0 rounded-menu border border-line-2 px-4 py-3',
  note: 'page-container min-w-0 rounded-r-control border-accent-line border-l-2 bg-wash px-4 py-3',
  excerpt: 'page-container my-4 min-w-0 border-line-2 border-l-2 py-0.5 pl-4 text-ink-2',
}

const GRID_COLUMNS = ['', 'sm:grid-cols-2', 'sm:grid-cols-3', 'sm:grid-cols-4']

/** Returns the class for the number of columns. `cols` is the attribute as written. */
export function wikiGridClass(cols: string | undefined): string {
  return `grid grid-cols-1 gap-3 *:my-0! ${GRID_COLUMNS[gridColumnCount(cols) - 1]}`
}

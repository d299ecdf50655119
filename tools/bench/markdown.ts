// How long long pages take to be read into the editor's document and written back. No window is needed for that.

import { join } from 'node:path'
import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import type { Node, Schema } from '@tiptap/pm/model'
import { Transform } from '@tiptap/pm/transform'
import { runnerImport } from 'vite'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'

/**
 * Counts both the repetitions of a conversion and the keys typed into one page.
 */
const RUNS = 7

interface PageFormat {
  markdownToDoc(body: string): EditorNode
  docToMarkdown(doc: EditorNode): string
  loadBody(body: string): { doc: EditorNode; write(doc: Node): string }
  wikiEditorSchema(): Schema
}

/**
 * Joins `count` blocks, each made from its index, by blank lines unless told otherwise. The list
 * below needs single line breaks so that its items stay close together.
 */
const repeated = (count: number, block: (index: number) => string, separator = '\n\n') =>
  Array.from({ length: count }, (_, index) => block(index)).join(separator)

/**
 * Every twentieth block is a heading, which makes 100 headings and 1,900 paragraphs that mix
 * scripts, emphasis and wiki links.
 */
const PROSE = repeated(2000, (index) =>
  index % 20 === 0
    ? `## Section ${index}`
    : `一座浅湖变绿，往往**不是**水变脏了。It takes only [[a little]] _more_ rain, ${index}.`,
)
const TASK_LISTS = repeated(4000, (index) => `Day ${index}\n\n- [ ] read\n- [x] write`)
const LONG_LIST = repeated(500, (index) => `* A point about _shallow_ water, ${index}`, '\n')

export async function markdownSpeed(): Promise<Measurement[]> {
  const loaded = await Promise.all(['markdown', 'extensions'].map(loadFormatFile))
  // The exports of both files are merged into one object. The type is only asserted, so a renamed
  // export would show up as a failed call, not here.
  const format: PageFormat = Object.assign({}, ...loaded.map(({ module }) => module))
  // Converted once outside the timed runs, so that writing is measured without reading.
  const prose = format.markdownToDoc(PROSE)

  /** Returns the time of each key. The first has to compare every block with the source. */
  function keysIn(body: string, position: number): number[] {
    const { doc, write } = format.loadBody(body)
    const schema = format.wikiEditorSchema()
    let live = schema.nodeFromJSON(doc)
    // `live` carries over from key to key, and `write` belongs to the same loaded body, so later
    // keys see the edits before them. `position` counts as ProseMirror does and must lie in text.
    // In `PROSE`, "Section 0" fills positions 0 to 11 with its borders, so 20 is eight characters
    // into the first paragraph.
    return times(() => {
      live = new Transform(live).insert(position, schema.text('a')).doc
      write(live)
    })
  }
  // Seven freshly loaded pages with seven keys each give seven first keys and 42 later ones.
  // Typing on in one page would give a single first key.
  const pages = Array.from({ length: RUNS }, () => keysIn(PROSE, 20))

  return [
    { name: 'a page of 200 KB: read', milliseconds: median(times(() => format.markdownToDoc(PROSE))), limit: 500 },
    { name: '  written whole', milliseconds: median(times(() => format.docToMarkdown(prose))), limit: 50 },
    { name: '  written after the first key', milliseconds: median(pages.map(([first = 0]) => first)), limit: 50 },
    { name: '  written after a later key', milliseconds: median(pages.flatMap((keys) => keys.slice(1))) },
    {
      name: '4,000 short task lists: read',
      milliseconds: median(times(() => format.markdownToDoc(TASK_LISTS))),
      limit: 500,
    },
    {
      name: 'a list of 500 items with "*" bullets: written after a key',
      milliseconds: median(keysIn(LONG_LIST, 5)),
    },
  ]
}

/** Vite loads the file, since Node alone cannot. The interface's texts need a page, and no conversion uses them. */
function loadFormatFile(name: string) {
  // A `load` hook that returns null leaves the file to Vite's usual loading, so only the texts are
  // replaced.
  const withoutTexts = { name: 'without-texts', load: (id: string) => (id.endsWith('/i18n/index.ts') ? '' : null) }
  return runnerImport(join(import.meta.dirname, `../../app/renderer/wiki/format/${name}.ts`), {
    plugins: [withoutTexts],
  })
}

/**
 * Works for synchronous functions only: a returned promise would not be awaited, and its work
 * would be missing from the time.
 */
function times(run: () => unknown): number[] {
  return Array.from({ length: RUNS }, () => {
    const start = performance.now()
    run()
    return performance.now() - start
  })
}

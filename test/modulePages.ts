// Pages that hold interactive modules, for the tests of the real window and for the benchmark.

import { serializeModuleFence } from '@quillmere/core/wikiModuleFence.ts'
import type { ModuleAttrs } from '@quillmere/core/wikiModuleSpec.ts'

type Attrs = Partial<ModuleAttrs>

export const htmlModule = (title: string, html: string, attrs: Attrs = {}): string =>
  serializeModuleFence({ version: 1, title, format: 'html', layout: 'block', width: 100, html, ...attrs })

export const reactModule = (title: string, code: string, attrs: Attrs = {}): string =>
  htmlModule(title, '', { format: 'react', code, ...attrs })

/** Returns a module with a button "Go" that runs the script. */
export const buttonModule = (title: string, script: string): string =>
  htmlModule(
    title,
    `<button>Go</button><script>document.querySelector('button').onclick = async () => {${script}}</script>`,
  )

export const summaryRel = (title: string): string => `输出/${title}.md`

/** Returns summaries by title. Each has the paragraph "Before {title}", its blocks, and the paragraph "After". */
export function summaryFiles(pages: Record<string, string[]>): Record<string, string> {
  return Object.fromEntries(
    Object.entries(pages).map(([title, blocks]) => [
      summaryRel(title),
      `${[`Before ${title}`, ...blocks, 'After'].join('\n\n')}\n`,
    ]),
  )
}

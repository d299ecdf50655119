// The typesetter's extension comes without types.

declare module 'katex/contrib/auto-render' {
  import type { KatexOptions } from 'katex'

  interface AutoRenderOptions extends KatexOptions {
    /**
     * A delimiter pair with display true sets its formula on a line of its own; with false, the
     * formula stays within the line.
     */
    delimiters: ReadonlyArray<{ left: string; right: string; display: boolean }>
    ignoredTags: readonly string[]
    ignoredClasses: readonly string[]
  }
  export default function renderMathInElement(element: HTMLElement, options: AutoRenderOptions): void
}

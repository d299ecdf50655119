// Limits how much text the macros of a formula may bring. The typesetter only counts how often macros are used, so ones
// that call each other could hold the window for minutes. Every file that imports the typesetter imports this one too.

import katex from 'katex'

/** A formula of fifty long lines stays below it. One that reaches it takes about half a second. */
const TOKENS_MAX = 10_000

interface MacroExpander {
  /** Returns how many tokens came in place of the next one, or false when that is no macro. */
  expandOnce(expandableOnly?: boolean): number | false
}

function limitExpansion(expander: MacroExpander): void {
  const { expandOnce } = expander
  const tokensBrought = new WeakMap<MacroExpander, number>()
  expander.expandOnce = function expandWithinLimit(expandableOnly) {
    const brought = expandOnce.call(this, expandableOnly)
    const total = (tokensBrought.get(this) ?? 0) + Number(brought)
    if (total > TOKENS_MAX) throw new katex.ParseError('The macros of this formula bring too much text')
    tokensBrought.set(this, total)
    return brought
  }
}

// A macro that is a function is handed the expander, which the typesetter does not export.
katex.renderToString('\\limit', {
  macros: {
    '\\limit'(context: object) {
      limitExpansion(Object.getPrototypeOf(context))
      return ''
    },
  },
})

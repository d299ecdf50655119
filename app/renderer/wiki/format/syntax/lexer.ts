// The markdown parser, set up so that it drops nothing and tells where each top-level block stands in the text. The
// dialect's own constructs are added by the nodes that they become.

import { INLINE_MATH } from '@quillmere/core/wiki/math.ts'
import { wikiLinkRegExp } from '@quillmere/core/wikiMarkup.ts'
import { Lexer, Marked, type MarkedOptions, type marked, type Token, Tokenizer, type TokensList } from 'marked'
import { asBlockTokens } from './blockTokens.ts'
import { hasCjk, maskCjkPunctuation } from './cjkEmphasis.ts'
import { guardCellPipes } from './tableRows.ts'

const LINK_OR_FORMULA = new RegExp(`${wikiLinkRegExp().source}|${INLINE_MATH.source}`, 'g')
const FOOTNOTE = /^ {0,3}\[\^/
const NEVER = /(?!)/
/** A first item that is empty, with a blank behind its marker, as in "1. ". */
const EMPTY_ITEM = /^( {0,3}(?:[*+-]|\d{1,9}[.)]))[ \t](?=\n|$)/

/** Returns a parser whose lexer wraps each top-level block in a token "sourceBlock" with the offset `start`. */
export function createPageParser(): typeof marked {
  const parser = new Marked({ hooks: { emStrongMask: maskLinksAndFormulas } })
  parser.setOptions({ tokenizer: new PageTokenizer() })
  // The markdown manager asks for the type of the global parser, of which it uses only what an instance has too.
  return Object.assign(parser, { Lexer: PageLexer }) as unknown as typeof marked
}

let plainParser: typeof marked | undefined

/** Returns the tokens of a few words. Wiki links and formulas are text here. */
export function plainInlineTokens(text: string): Token[] {
  plainParser ??= createPageParser()
  return Lexer.lexInline(text, plainParser.defaults)
}

class PageLexer extends Lexer {
  constructor(options: MarkedOptions) {
    super(options)
    // The parser cuts a task's box out of whichever nested text looks like one. `asBlockTokens` finds tasks instead.
    const rules = options.tokenizer?.rules
    if (rules) rules.other = { ...rules.other, listIsTask: NEVER }
  }

  override lex(text: string): TokensList {
    const tokens = super.lex(text)
    const blocks: Token[] = []
    let start = 0
    for (const token of asBlockTokens(tokens)) {
      if (token.type !== 'space') blocks.push({ type: 'sourceBlock', raw: '', start, tokens: [token] })
      start += token.raw.length
    }
    return Object.assign(blocks, { links: tokens.links })
  }
}

class PageTokenizer extends Tokenizer {
  private lastMask = { plain: '', masked: '' }

  /** HTML and link definitions stay source text: the markdown manager would keep only what it has nodes for. */
  override html(text: string) {
    const raw = super.html(text)?.raw ?? this.takeDefinitions(text)
    return raw ? retyped('wikiRawBlock', raw) : undefined
  }

  override tag(text: string) {
    const tag = super.tag(text)
    return tag && retyped('wikiRawInline', tag.raw)
  }

  /** Only footnotes still reach this rule, and they are text. */
  override def() {
    return undefined
  }

  /** The parser cuts off the cells that a row has too many. */
  override table(text: string) {
    const raw = this.rules.block.table.exec(text)?.[0]
    if (!raw) return undefined
    const guarded = guardCellPipes(raw)
    const table = super.table(guarded ?? raw)
    return table && (guarded === null ? retyped('wikiRawBlock', raw) : { ...table, raw })
  }

  /** The parser takes an empty first item for text when a blank follows its marker. */
  override list(text: string) {
    const blank = EMPTY_ITEM.exec(text)
    const list = super.list(text.replace(EMPTY_ITEM, '$1'))
    const first = list?.items[0]
    if (!blank || !list || !first) return list
    first.raw = blank[0] + first.raw.slice(blank[0].length - 1)
    return { ...list, raw: text.slice(0, list.raw.length + 1) }
  }

  /** A citation can follow a bare address directly. */
  override url(text: string) {
    const link = super.url(text)
    const citation = link?.raw.indexOf('[[') ?? -1
    return citation > 0 ? super.url(text.slice(0, citation)) : link
  }

  override emStrong(text: string, masked: string, before = '') {
    if (!text.startsWith('*')) return super.emStrong(text, masked, before)
    return super.emStrong(text, this.cjkMask(masked), characterBefore(text, before))
  }

  override del(text: string, masked: string, before = '') {
    // A single "~" is common in ranges, as in "3~5 天到 7~9 天".
    return text.startsWith('~~') ? super.del(text, this.cjkMask(masked), characterBefore(text, before)) : undefined
  }

  private cjkMask(plain: string): string {
    if (plain !== this.lastMask.plain)
      this.lastMask = { plain, masked: hasCjk(plain) ? maskCjkPunctuation(plain) : plain }
    return this.lastMask.masked
  }

  /** Takes the definitions at the start of the text as one block. Of two with the same label the first counts. */
  private takeDefinitions(text: string): string {
    let length = 0
    while (!FOOTNOTE.test(text.slice(length))) {
      const definition = super.def(text.slice(length))
      if (!definition) break
      this.lexer.tokens.links[definition.tag] ??= { href: definition.href, title: definition.title }
      length += definition.raw.length
      if (definition.raw.endsWith('\n\n')) break
    }
    return text.slice(0, length)
  }
}

/** Returns a token of any type. The parser passes it on, though its types allow each rule only one kind. */
function retyped(type: string, raw: string): never {
  return { type, raw, text: raw } as never
}

/**
 * Returns the character before the text, or nothing beside a CJK character: a delimiter with nothing before it may open
 * emphasis, whatever follows.
 */
function characterBefore(text: string, before: string): string {
  const [inside = ''] = text.slice(0, 6).replace(/^[*~]+/, '')
  return hasCjk(before + inside) ? '' : before
}

/** Masks links and formulas, in which a "*" or "_" ends no emphasis. */
function maskLinksAndFormulas(text: string): string {
  return text.replace(LINK_OR_FORMULA, (found) => `[${'a'.repeat(found.length - 2)}]`)
}

// The markdown parser, set up so that it drops nothing and tells where each top-level block stands in the text. The
// dialect's own constructs are added by the nodes that they become.

import { Lexer, Marked, type MarkedOptions, type marked, type Token, Tokenizer, type TokensList } from 'marked'
import { asBlockTokens } from './blockTokens.ts'
import { hasCjk, maskCjkPunctuation } from './cjkEmphasis.ts'
import { maskedText } from './maskedText.ts'
import { beginsTable, guardCellPipes } from './tableRows.ts'

const FOOTNOTE = /^ {0,3}\[\^/
const NEVER = /(?!)/
/** The parser's own rule takes a first item for text when only one blank follows its marker, as in "1. ". */
const LIST_START = /^( {0,3}(?:[*+-]|\d{1,9}[.)]))(?:[ \t][^\n]*)?(?:\n|$)/
/** The parser's own rule, which ends a paragraph where a table begins, reads all rows of that table each time. */
const PARAGRAPH = new RegExp(
  Lexer.rules.block.gfm.paragraph.source.replace(
    `(?:\\n${Lexer.rules.block.gfm.table.source.split(String.raw`(?:\| *)?)(?:\n`)[1]}`,
    String.raw`(?:\n|$)`,
  ),
)
/** A backslash and the sign that it escapes, for addresses and titles. */
const ESCAPE = /\\((?!`)[\p{P}\p{S}]|(?<!`[^`]*)`)/gu
/** The parser also masks escaped signs with this rule, which `maskedText` does instead. */
const UNESCAPING_ONLY = Object.assign(new RegExp(ESCAPE), {
  exec: () => null,
  [Symbol.replace]: (text: string, group: string) => text.replace(ESCAPE, group),
})

const MARKS = /[*_~]+/g
/**
 * The most comparisons in one paragraph, which take up to 60 ms. One with 500 pairs of marks can hold 200 single ones.
 */
const COMPARISONS_MAX = 200_000
/** What the parser reads of a link before it looks for the closing parenthesis. Group 1: the address and its title. */
const LINK_OPENING = /^!?\[(?:[^\][]|\[[^\][]*\])*\]\(\s*(\S*(?:\s+\([^)]*)?)/
/** The most signs that may be read in vain in one paragraph, for links that are never closed. It takes about 100 ms. */
const UNCLOSED_MAX = 50_000_000
/**
 * The deepest nesting, since each level reads all that it holds anew. Marks below it are text, lists and quotes source.
 */
const NESTING_MAX = 50
/**
 * What the parser's own rules take for the name before an "@". They look for it again at most signs, so it must not be of
 * any length. No mailbox has a name of more than 64 characters.
 */
const ANY_NAME_OF_MAILBOX = /\]\+(?=\(?@)/g
/** An address that stays text: the parser may take its last signs off one by one, and read it anew each time. */
const ENDLESS_ADDRESS = /^(?:(?:https?|ftp):\/\/|www\.)\S{5000}/i

/** Returns a parser whose lexer wraps each top-level block in a token "sourceBlock" with the offset `start`. */
export function createPageParser(): typeof marked {
  const tokenizer = new PageTokenizer()
  const parser = new Marked({ hooks: { emStrongMask: (text) => maskedText(text, tokenizer.pageLexer.linkLabels) } })
  parser.setOptions({ tokenizer })
  // The markdown manager asks for the type of the global parser, of which it uses only what an instance has too.
  return Object.assign(parser, { Lexer: PageLexer }) as unknown as typeof marked
}

let plainParser: typeof marked | undefined

/** Returns the tokens of a few words. Wiki links and formulas are text here. */
export function plainInlineTokens(text: string): Token[] {
  plainParser ??= createPageParser()
  return new PageLexer(plainParser.defaults).inlineTokens(text)
}

class PageLexer extends Lexer {
  /** The labels of the link definitions that were read so far. */
  readonly linkLabels = new Set<string>()
  /**
   * The marks in the text that is being read: their number, how often they were compared in vain, how deep they nest,
   * and the signs that were read for links without an end.
   */
  private marks = { count: 0, comparisons: 0, nesting: 0, unclosed: 0 }
  private blockNesting = 0

  constructor(options: MarkedOptions) {
    super(options)
    // The parser cuts a task's box out of whichever nested text looks like one. `asBlockTokens` finds tasks instead.
    const rules = options.tokenizer?.rules
    if (!rules) return
    rules.other = { ...rules.other, listIsTask: NEVER }
    rules.block = { ...rules.block, list: LIST_START, paragraph: PARAGRAPH }
    const { url, text } = rules.inline
    rules.inline = {
      ...rules.inline,
      anyPunctuation: UNESCAPING_ONLY,
      reflinkSearch: NEVER,
      blockSkip: NEVER,
      url: withShortMailbox(url),
      text: withShortMailbox(text),
    }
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

  override blockTokens(text: string, tokens: Token[] = [], isParagraphCut?: boolean): TokensList {
    this.blockNesting++
    try {
      // The parser reads the tokens of a quote from the list that it gave.
      if (this.blockNesting > NESTING_MAX) tokens.push(retyped('wikiRawBlock', text))
      else super.blockTokens(text, tokens, isParagraphCut)
      return tokens as TokensList
    } finally {
      this.blockNesting--
    }
  }

  override inlineTokens(text: string, tokens?: Token[]): Token[] {
    const around = this.marks
    this.marks = { count: text.match(MARKS)?.length ?? 0, comparisons: 0, nesting: around.nesting + 1, unclosed: 0 }
    try {
      return super.inlineTokens(text, tokens)
    } finally {
      this.marks = around
    }
  }

  /**
   * Runs `find` within the limits, past which marks are plain text. A mark without a partner is compared with all that
   * follow it, so thousands of them would take many seconds.
   */
  findPartner<Found>(opening: string, find: () => Found | undefined): Found | undefined {
    const { marks } = this
    if (marks.comparisons > COMPARISONS_MAX || marks.nesting > NESTING_MAX) return undefined
    const found = find()
    if (!found && /^[*_~]+[^*_~\s]/.test(opening)) marks.comparisons += marks.count
    return found
  }

  /** Runs `find` within a limit, past which links are plain text: one without an end is read to the paragraph's end. */
  findLink<Found>(text: string, find: () => Found | undefined): Found | undefined {
    const { marks } = this
    if (marks.unclosed > UNCLOSED_MAX) return undefined
    const found = find()
    if (!found) marks.unclosed += LINK_OPENING.exec(text)?.[1]?.length ?? 0
    return found
  }
}

class PageTokenizer extends Tokenizer {
  private lastMask = { plain: '', masked: '' }

  get pageLexer(): PageLexer {
    return this.lexer as PageLexer
  }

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
    const raw = beginsTable(text) && this.rules.block.table.exec(text)?.[0]
    if (!raw) return undefined
    const guarded = guardCellPipes(raw)
    const table = super.table(guarded ?? raw)
    return table && (guarded === null ? retyped('wikiRawBlock', raw) : { ...table, raw })
  }

  override link(text: string) {
    return this.pageLexer.findLink(text, () => super.link(text))
  }

  /** A citation can follow a bare address directly. */
  override url(text: string) {
    if (ENDLESS_ADDRESS.test(text)) return undefined
    const link = super.url(text)
    const citation = link?.raw.indexOf('[[') ?? -1
    return citation > 0 ? super.url(text.slice(0, citation)) : link
  }

  override emStrong(text: string, masked: string, before = '') {
    return this.pageLexer.findPartner(text, () => {
      if (!text.startsWith('*')) return super.emStrong(text, masked, before)
      return super.emStrong(text, this.cjkMask(masked), characterBefore(text, before))
    })
  }

  override del(text: string, masked: string, before = '') {
    // A single "~" is common in ranges, as in "3~5 天到 7~9 天".
    if (!text.startsWith('~~')) return undefined
    return this.pageLexer.findPartner(text, () => super.del(text, this.cjkMask(masked), characterBefore(text, before)))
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
      this.pageLexer.linkLabels.add(definition.tag)
      this.lexer.tokens.links[definition.tag] ??= { href: definition.href, title: definition.title }
      length += definition.raw.length
      if (definition.raw.endsWith('\n\n')) break
    }
    return text.slice(0, length)
  }
}

function withShortMailbox({ source, flags }: RegExp): RegExp {
  return new RegExp(source.replace(ANY_NAME_OF_MAILBOX, ']{1,64}'), flags)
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

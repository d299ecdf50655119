// The assistant's words as markdown. They may repeat what a hostile article told it, so nothing in them loads or runs.

import { Image } from 'lucide-react'
import { Lexer, type MarkedToken } from 'marked'
import { Component, memo, type ReactNode } from 'react'
import Markdown, { type Components } from 'react-markdown'
import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkCjkStrikethrough from 'remark-cjk-friendly-gfm-strikethrough'
import remarkGfm from 'remark-gfm'
import { openUrl } from '../../platform/index.ts'
import './answer.css'

// A single tilde is how ranges are written in Chinese: 3~5 年，10~15 年.
const TILDES = { singleTilde: false }
const PLUGINS = [[remarkGfm, TILDES], remarkCjkFriendly, [remarkCjkStrikethrough, TILDES]] satisfies Plugins
type Plugins = Parameters<typeof Markdown>[0]['remarkPlugins']

/** Of a link or a footnote, which may be used in any other block. */
const DEFINITION = /^ {0,3}\[[^\]\n]+\]:/m
/** Thousands of them in one block, unpaired, keep the parser busy for many seconds. */
const INLINE_MARK = /[*_~]+|\[/g
const MARKS_MAX = 1000

const COMPONENTS: Components = {
  a: ({ href, children }) => <WebLink address={href}>{children}</WebLink>,
  // Fetching a picture would send whatever stands in its address to a stranger, without a click.
  img: ({ src, alt }) => (
    <WebLink address={src}>
      <Image className="mr-1 inline size-3.5 align-[-2px]" />
      {alt || src}
    </WebLink>
  ),
  table: ({ children }) => (
    <div className="overflow-x-auto">
      <table>{children}</table>
    </div>
  ),
}

export const MarkdownAnswer = memo(function MarkdownAnswer({ text }: { text: string }) {
  return (
    <div className="assistant-answer">
      <PlainOnFailure text={text}>
        <Blocks text={text} />
      </PlainOnFailure>
    </div>
  )
})

/** While an answer grows, only its last block, or the last item of its last list, is parsed and drawn again. */
function Blocks({ text }: { text: string }) {
  const lexed = new Lexer({ gfm: true }).blockTokens(text.replaceAll('\r\n', '\n'), []) as MarkedToken[]
  const tokens = lexed.filter(({ type }) => type !== 'space')
  const isProse = ({ type }: MarkedToken) => type !== 'code'
  const parts = tokens.flatMap((token): MarkedToken[] => (token.type === 'list' ? token.items : [token]))
  if (parts.some((token) => isProse(token) && (token.raw.match(INLINE_MARK)?.length ?? 0) > MARKS_MAX))
    return <Plain text={text} />
  if (tokens.some((token) => isProse(token) && DEFINITION.test(token.raw))) return <Block source={text} />
  // biome-ignore-start lint/suspicious/noArrayIndexKey: a block has no identity but its place, and grows there
  return tokens.map((token, index) => {
    if (token.type !== 'list') return <Block key={index} source={token.raw} />
    const List = token.ordered ? 'ol' : 'ul'
    return (
      <List key={index} start={token.start === '' ? undefined : token.start}>
        {token.items.map(({ raw }, index) => (
          <Block key={index} source={raw} isItem />
        ))}
      </List>
    )
  })
  // biome-ignore-end lint/suspicious/noArrayIndexKey: see above
}

const Block = memo(function Block({ source, isItem }: { source: string; isItem?: boolean }) {
  return (
    <Markdown remarkPlugins={isItem ? [...PLUGINS, withoutOuterList] : PLUGINS} components={COMPONENTS}>
      {source}
    </Markdown>
  )
})

interface MarkdownNode {
  type: string
  children: MarkdownNode[]
}

/** An item that is parsed alone comes in a list of its own. */
function withoutOuterList() {
  return (root: MarkdownNode) => {
    root.children = root.children.flatMap((node) => (node.type === 'list' ? node.children : [node]))
  }
}

/** Quotes or lists nested thousands deep overflow the parser's stack, which must not take the window with it. */
class PlainOnFailure extends Component<{ text: string; children: ReactNode }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override render() {
    return this.state.hasFailed ? <Plain text={this.props.text} /> : this.props.children
  }
}

function Plain({ text }: { text: string }) {
  return <p className="whitespace-pre-wrap">{text}</p>
}

function WebLink({ address = '', children }: { address: string | undefined; children: ReactNode }) {
  if (!/^https?:/i.test(address)) return <span>{children}</span>
  return (
    <a
      href={address}
      title={address}
      onClick={(event) => {
        // A picture's link may lie inside another link.
        event.stopPropagation()
        event.preventDefault()
        openUrl(address).catch((error) => console.warn('[agent]', error))
      }}
    >
      {children}
    </a>
  )
}

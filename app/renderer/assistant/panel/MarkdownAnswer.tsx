// The assistant's words as markdown. They may repeat what a hostile article told it, so nothing in them loads or runs.

import { Image } from 'lucide-react'
import { Component, memo, type ReactNode, useState } from 'react'
import Markdown, { type Components } from 'react-markdown'
import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkCjkStrikethrough from 'remark-cjk-friendly-gfm-strikethrough'
import remarkGfm from 'remark-gfm'
import { openUrl } from '../../platform/index.ts'
import { hasTooManyMarks } from '../../widgets/tooManyMarks.ts'
import { type AnswerPart, createAnswerSplitter } from './answerParts.ts'
import './answer.css'

// A single tilde strikes out nothing: ranges are written with it in Chinese, as in 3~5 年，10~15 年.
const TILDES = { singleTilde: false }
const PLUGINS = [[remarkGfm, TILDES], remarkCjkFriendly, [remarkCjkStrikethrough, TILDES]] satisfies Plugins
type Plugins = Parameters<typeof Markdown>[0]['remarkPlugins']

const COMPONENTS: Components = {
  a: ({ href, children }) => <WebLink address={href}>{children}</WebLink>,
  // Loading a picture would send the data in its address to a stranger's server, without a click.
  img: ({ src, alt }) => (
    <WebLink address={src}>
      <Image className="mr-1 inline size-3.5 align-[-2px]" />
      {alt || src}
    </WebLink>
  ),
  table: Table,
}

const Children = ({ children }: { children?: ReactNode }) => children

/**
 * The way in which each kind of piece is drawn. `Part` draws the list or table around the pieces, so these drop their
 * own.
 */
const ROLES = {
  block: { remarkPlugins: PLUGINS, components: COMPONENTS },
  item: { remarkPlugins: [...PLUGINS, withoutOuterList], components: COMPONENTS },
  firstRows: { remarkPlugins: PLUGINS, components: { ...COMPONENTS, table: Children } },
  laterRows: { remarkPlugins: PLUGINS, components: { ...COMPONENTS, table: Children, thead: () => null } },
}

interface AnswerProps {
  text: string
  isGrowing?: boolean
}

export const MarkdownAnswer = memo(function MarkdownAnswer(props: AnswerProps) {
  return (
    // The language keeps an English apostrophe narrow, which a Chinese interface would draw as wide as a character.
    <div lang={/\p{Script=Han}/u.test(props.text) ? 'zh-CN' : 'en'} className="assistant-answer">
      <PlainOnFailure text={props.text}>
        <Parts {...props} />
      </PlainOnFailure>
    </div>
  )
})

// biome-ignore-start lint/suspicious/noArrayIndexKey: a part or a piece has no identity but its place, and grows there
function Parts({ text, isGrowing }: AnswerProps) {
  const [split] = useState(createAnswerSplitter)
  if (hasTooManyMarks(text)) return <Plain text={text} />
  const parts = split(text)
  // A definition and its uses must be parsed together. That happens once, when the answer is complete.
  if (!isGrowing && parts.some((part) => part.hasDefinition)) return <Piece source={text} as="block" />
  return parts.map((part, index) => <Part key={index} part={part} />)
}

const Part = memo(function Part({ part: { kind, pieces, start } }: { part: AnswerPart }) {
  const parsed = (first: keyof typeof ROLES, later = first) =>
    pieces.map((source, index) => <Piece key={index} source={source} as={index === 0 ? first : later} />)
  switch (kind) {
    case 'prose':
      return parsed('block')
    case 'list':
      return start === undefined ? <ul>{parsed('item')}</ul> : <ol start={start}>{parsed('item')}</ol>
    case 'table':
      return <Table>{parsed('firstRows', 'laterRows')}</Table>
    case 'code':
      return (
        <pre>
          {pieces.map((lines, index) => (
            <code key={index}>{lines}</code>
          ))}
        </pre>
      )
  }
})
// biome-ignore-end lint/suspicious/noArrayIndexKey: see above

const Piece = memo(function Piece({ source, as }: { source: string; as: keyof typeof ROLES }) {
  return <Markdown {...ROLES[as]}>{source}</Markdown>
})

function Table({ children }: { children?: ReactNode }) {
  return (
    <div className="overflow-x-auto">
      <table>{children}</table>
    </div>
  )
}

interface MarkdownNode {
  type: string
  children: MarkdownNode[]
}

/** The parser wraps a single item in a list, which is removed here. */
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
        // A picture's link may lie inside another link, which must not open too.
        event.stopPropagation()
        event.preventDefault()
        openUrl(address).catch((error) => console.warn('[agent]', error))
      }}
    >
      {children}
    </a>
  )
}

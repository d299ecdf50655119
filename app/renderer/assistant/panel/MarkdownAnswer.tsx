// The assistant's words as markdown. They may repeat what a hostile article told it, so nothing in them loads or runs.

import { Image } from 'lucide-react'
import { Lexer } from 'marked'
import { memo, type ReactNode } from 'react'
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

/** Block by block: while an answer grows, only its last block is parsed and drawn again. */
export const MarkdownAnswer = memo(function MarkdownAnswer({ text }: { text: string }) {
  return (
    <div className="assistant-answer">
      {topLevelBlocks(text).map((source, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a block has no identity but its place, and grows there
        <MarkdownBlock key={index} source={source} />
      ))}
    </div>
  )
})

const MarkdownBlock = memo(function MarkdownBlock({ source }: { source: string }) {
  return (
    <Markdown remarkPlugins={PLUGINS} components={COMPONENTS}>
      {source}
    </Markdown>
  )
})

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

function topLevelBlocks(text: string): string[] {
  if (DEFINITION.test(text)) return [text]
  const tokens = new Lexer({ gfm: true }).blockTokens(text.replaceAll('\r\n', '\n'), [])
  return tokens.filter(({ type }) => type !== 'space').map(({ raw }) => raw)
}

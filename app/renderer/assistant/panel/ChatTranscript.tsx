// The open chat as a column of turns: the user's message, then what the assistant thought, did and answered.

import type { PageChange } from '@quillmere/core/agent/protocol.ts'
import { isDigestKind } from '@quillmere/core/tools/editPage/pageKinds.ts'
import { ArrowRight, CircleAlert, CircleStop, Lightbulb, RotateCw } from 'lucide-react'
import { memo } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { cn, ListRow, type TileKind, TypeTile } from '../../ui/index.ts'
import { waitingFor } from '../agentStatus.ts'
import { type BlockOf, type ChatBlock, isOpenQuestion } from '../chatBlocks.ts'
import { ApiKeyPrompt } from './ApiKeyPrompt.tsx'
import { ConfirmCard } from './ConfirmCard.tsx'
import { MarkdownAnswer } from './MarkdownAnswer.tsx'
import { AnsweredQuestions, QuestionCard } from './QuestionCard.tsx'
import { ExpandableStep, StepLine, ToolStep } from './steps.tsx'
import { changedPages, groupByTurn, type Turn, thoughtsOf } from './turns.ts'
import { UserMessage } from './UserMessage.tsx'

interface ChatTranscriptProps {
  blocks: readonly ChatBlock[]
  /**
   * Concerns the last turn alone: earlier turns are drawn as finished even while this is true.
   */
  busy: boolean
  /** The number of turns that are shown, counted from the end. */
  turnsShown: number
  /**
   * Should keep its identity between renders. `isSameTurn` compares it, so a new function each
   * time would make every shown turn draw again.
   */
  onOpenPage: (change: PageChange) => void
}

/**
 * Maps the status of a compaction block to the key of its translated text.
 */
const COMPACTION_TEXTS = { running: 'compacting', done: 'compacted', error: 'compactFailed' } as const

/**
 * Groups the flat list of blocks into turns and draws the newest of them. An open question is
 * taken out of its turn and drawn below all turns, where `QuestionCard` lets the user answer it.
 */
export function ChatTranscript({ blocks, busy, turnsShown, onOpenPage }: ChatTranscriptProps) {
  const turns = groupByTurn(blocks)
  // With 12 turns and 5 to show, the first is number 7. With 3 turns the difference would be
  // negative, and a negative start would make `slice` count from the end, so it is raised to 0.
  const first = Math.max(0, turns.length - turnsShown)
  const question = blocks.find(isOpenQuestion)
  const isWaiting = waitingFor(blocks) !== null
  return (
    <>
      {turns.slice(first).map((turn, offset) => {
        // The place in the whole chat, not in the slice, serves as the key. When more old turns
        // are shown, turn 7 stays turn 7 and keeps its state instead of being mounted again.
        const number = first + offset
        const isRunning = busy && number === turns.length - 1
        // While the chat waits for the user, no thinking line is shown. A running turn without
        // blocks does show one, so there is a sign of work before the first step arrives.
        const isThinking = isRunning && !isWaiting && isBetweenSteps(turn.blocks.at(-1))
        return (
          <TurnView key={number} turn={turn} isRunning={isRunning} isThinking={isThinking} onOpenPage={onOpenPage} />
        )
      })}
      {question && <QuestionCard key={question.id} block={question} />}
    </>
  )
}

interface TurnViewProps extends Pick<ChatTranscriptProps, 'onOpenPage'> {
  turn: Turn
  isRunning: boolean
  /** True when no other line shows that the assistant is at work. */
  isThinking: boolean
}

/**
 * Memoized because the transcript renders again whenever a block changes: with `isSameTurn`, turns
 * whose blocks are the same are not drawn again while the newest answer grows.
 */
const TurnView = memo(function TurnView({ turn: { user, blocks }, isRunning, isThinking, onOpenPage }: TurnViewProps) {
  const { t } = useTranslation('agent')
  // Compared by identity below, to find the one block that is still live.
  const last = blocks.at(-1)
  // While the newest thought is being written it has its own line.
  const thoughts = thoughtsOf(isRunning ? blocks.slice(0, -1) : blocks)
  return (
    <div className="flex flex-col gap-2.5">
      {user && <UserMessage block={user} />}
      {thoughts && <ExpandableStep icon={Lightbulb} label={t('thought')} detail={thoughts} />}
      {blocks.map((block, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a block has no identity but its place, and grows there
        <ChatBlockView key={index} block={block} live={isRunning && block === last} />
      ))}
      {isThinking && <StepLine icon={Lightbulb} status="running" label={t('thinking')} />}
      {changedPages(blocks).map((change) => (
        <PageChangeCard key={change.path} change={change} onOpen={onOpenPage} />
      ))}
    </div>
  )
}, isSameTurn)

function ChatBlockView({ block, live }: { block: ChatBlock; live: boolean }) {
  const { t } = useTranslation('agent')
  switch (block.kind) {
    case 'thinking':
      // A thought that is no longer live draws nothing here, because `TurnView` has gathered it
      // into the expandable step at the top of the turn.
      return live && <StepLine icon={Lightbulb} status="running" label={t('thinking')} />
    case 'text':
      return <MarkdownAnswer text={block.text} isGrowing={live} />
    case 'tool':
      return <ToolStep block={block} />
    case 'confirm':
      return <ConfirmCard block={block} />
    case 'question':
      // Until it is answered, the question appears as the card that `ChatTranscript` puts at the
      // end, so drawing it here too would show it twice.
      return block.done && <AnsweredQuestions block={block} />
    case 'compaction':
      return (
        <p className="flex items-center gap-3 py-1 text-ink-3 text-tiny before:h-px before:flex-1 before:bg-line after:h-px after:flex-1 after:bg-line">
          <span className={cn(block.status === 'running' && 'shimmer')}>{t(COMPACTION_TEXTS[block.status])}</span>
        </p>
      )
    case 'retry':
      return <StepLine icon={RotateCw} label={t('retry', { attempt: block.attempt, max: block.max })} />
    case 'error':
      return <ErrorNotice block={block} />
    case 'needKey':
      return <ApiKeyPrompt invalid={block.invalid} />
    case 'stopped':
      return <StepLine icon={CircleStop} label={t('stopped')} />
    // Reached by `page` blocks, for example, which have no line of their own.
    default:
      return null
  }
}

/** The keys are the kinds as a tool's receipt names them, in the language in which it was written. */
const PAGE_KINDS: Record<string, keyof typeof KIND_TILES> = {
  主题: 'topic',
  概念: 'concept',
  实体: 'entity',
  总结: 'summary',
  Topic: 'topic',
  Concept: 'concept',
  Entity: 'entity',
  Summary: 'summary',
}
/**
 * `satisfies` checks the tiles but keeps the exact keys, which serve as the type of the values in
 * `PAGE_KINDS`. A summary and a briefing share one tile and differ in their text.
 */
const KIND_TILES = {
  topic: 'topic',
  concept: 'concept',
  entity: 'entity',
  summary: 'output',
  briefing: 'output',
} as const satisfies Record<string, TileKind>

function PageChangeCard({ change, onOpen }: { change: PageChange; onOpen: (change: PageChange) => void }) {
  const { t } = useTranslation('agent')
  // Digests are recognized first; other kinds are looked up by name. "Summary" gives `summary`,
  // and so the `output` tile. A kind that is absent or not in the table gives undefined: the tile
  // is then `output`, and the detail shows the raw kind, or just the action when there is none.
  const kind = isDigestKind(change.kind) ? 'briefing' : PAGE_KINDS[change.kind ?? '']
  return (
    <ListRow
      tile={<TypeTile kind={kind ? KIND_TILES[kind] : 'output'} />}
      title={change.title || change.path}
      detail={[t(change.action === 'create' ? 'pageCreate' : 'pageEdit'), kind ? t(`pageKind.${kind}`) : change.kind]
        .filter(Boolean)
        .join(' · ')}
      trailing={<ArrowRight className="mr-0.5 text-ink-2" />}
      onClick={() => onOpen(change)}
      className="h-14.5 gap-2.5 border border-line hover:bg-wash active:bg-hover"
    />
  )
}

function ErrorNotice({ block: { errorKind, message } }: { block: BlockOf<'error'> }) {
  const { t } = useTranslation('agent')
  // The names of these four kinds are also the keys of their translated texts. For other kinds the
  // message itself is shown within a general text.
  const isKnown = errorKind === 'quota' || errorKind === 'network' || errorKind === 'empty' || errorKind === 'cut'
  return (
    <p role="alert" className="flex gap-2 text-danger text-small leading-5">
      <CircleAlert className="mt-0.75 size-3.5" />
      <span className="wrap-anywhere min-w-0">{isKnown ? t(errorKind) : t('errorGeneric', { message })}</span>
    </p>
  )
}

/** Returns true when the last step has ended and the next has not begun. */
function isBetweenSteps(last: ChatBlock | undefined): boolean {
  // An empty turn has no line yet, and a `page` block draws none, so in both cases the thinking
  // line has to show that work goes on.
  if (!last || last.kind === 'page') return true
  // A tool counts as ended in any status but `running`, a question once it is answered. Other
  // kinds give false: a live thought, for instance, already draws the same line, which would
  // otherwise appear twice.
  return last.kind === 'tool' ? last.status !== 'running' : last.kind === 'question' && last.done === true
}

/**
 * Blocks are compared by identity, so a changed block must be a new object; one changed in place
 * would not be drawn again. The lengths are compared first because `every` walks the blocks of `a`
 * alone: one block followed by a new second one would otherwise pass as the same turn.
 */
function isSameTurn(a: TurnViewProps, b: TurnViewProps): boolean {
  return (
    a.isRunning === b.isRunning &&
    a.isThinking === b.isThinking &&
    a.onOpenPage === b.onOpenPage &&
    a.turn.user === b.turn.user &&
    a.turn.blocks.length === b.turn.blocks.length &&
    a.turn.blocks.every((block, index) => block === b.turn.blocks[index])
  )
}

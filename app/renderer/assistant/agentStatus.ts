// What the assistant is doing, in a few words: for a step of the transcript, and for the pill of the closed panel.

import { useEffect, useRef, useState } from 'react'
import { i18n } from '../i18n/index.ts'
import { type ChatBlock, currentTurn, isOpenConfirm, isOpenQuestion } from './chatBlocks.ts'
import { toolStep } from './toolSteps.ts'
import type { AgentState } from './useAgentStore.ts'

export interface Pill {
  tone: 'wait' | 'busy' | 'done' | 'error'
  text: string
}

export type Waiting = 'confirm' | 'question' | null

const STATUS_SETTLE_MS = 800

/**
 * The checks run in order of precedence: the latest running tool, then a running compaction, and
 * only then the last block of the turn.
 */
export function busyStatusText(blocks: readonly ChatBlock[]): string {
  const turn = currentTurn(blocks)
  const running = turn.findLast((block) => block.kind === 'tool' && block.status === 'running')
  // `findLast` does not narrow the block's type, so the kind is tested again to reach `tool` and
  // `args`.
  if (running?.kind === 'tool')
    return i18n.t('agent:toolRunning', { label: toolStep(running.tool, running.args).label })
  if (turn.some((block) => block.kind === 'compaction' && block.status === 'running')) return i18n.t('agent:compacting')
  const last = turn.at(-1)
  if (last?.kind === 'retry') return i18n.t('agent:retry', { attempt: last.attempt, max: last.max })
  return i18n.t(last?.kind === 'text' && last.text.trim() !== '' ? 'agent:writing' : 'agent:thinking')
}

/**
 * An open confirmation wins over an open question when both are there.
 */
export function waitingFor(blocks: readonly ChatBlock[]): Waiting {
  if (blocks.some(isOpenConfirm)) return 'confirm'
  return blocks.some(isOpenQuestion) ? 'question' : null
}

/**
 * Waiting comes before busy, and busy before the outcome of an earlier turn. Null means that no
 * pill is shown.
 */
export function pillOf(now: Pick<AgentState, 'busy' | 'outcome'> & { waiting: Waiting; status: string }): Pill | null {
  const { waiting, busy, status, outcome } = now
  if (waiting) return { tone: 'wait', text: i18n.t(waiting === 'confirm' ? 'agent:waitConfirm' : 'agent:waitQuestion') }
  // The settled status lags behind `busy`, so it can still be empty when a turn begins.
  if (busy) return { tone: 'busy', text: status || i18n.t('agent:thinking') }
  if (!outcome) return null
  if (outcome.kind !== 'page')
    return { tone: outcome.kind === 'done' ? 'done' : 'error', text: i18n.t(`agent:pill.${outcome.kind}`) }
  const key = outcome.action === 'create' ? 'agent:pill.created' : 'agent:pill.edited'
  return { tone: 'done', text: i18n.t(key, { title: outcome.title }) }
}

/** Returns the text, but delays its changes so that each can be read: quick tool calls would make the pill flicker. */
export function useSettledStatus(text: string): string {
  const [shown, setShown] = useState(text)
  // Starting at 0 makes the first change due at once.
  const switchedAt = useRef(0)
  // The wait counts from the last switch, not from the new text: a change 300 ms after a switch is
  // shown 500 ms later. A newer text cancels the pending one, so steps in between may be skipped,
  // yet constant changes cannot postpone the switch forever.
  useEffect(() => {
    if (text === shown) return
    const timer = setTimeout(
      () => {
        switchedAt.current = Date.now()
        setShown(text)
      },
      Math.max(0, STATUS_SETTLE_MS - (Date.now() - switchedAt.current)),
    )
    return () => clearTimeout(timer)
  }, [text, shown])
  return shown
}

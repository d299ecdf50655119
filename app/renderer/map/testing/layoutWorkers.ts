// For tests under jsdom, which has no workers: importing this file gives it one that runs the real layout.

import { beforeEach, vi } from 'vitest'
import { layoutKnowledgeMap } from '../layout/layoutKnowledgeMap.ts'
import type { LayoutWorkerReply, LayoutWorkerRequest } from '../layout/layoutMessages.ts'

/** The workers of the current test. With `isBusy` they answer only when the test tells them to. */
export const layoutWorkers = { started: [] as LayoutWorker[], isBusy: false }

class LayoutWorker {
  onmessage?: (event: { data: LayoutWorkerReply }) => void
  onerror?: (event: { message: string }) => void
  request?: LayoutWorkerRequest
  isStopped = false

  postMessage(request: LayoutWorkerRequest): void {
    this.request = structuredClone(request)
    layoutWorkers.started.push(this)
    if (!layoutWorkers.isBusy) setTimeout(() => this.answer())
  }

  answer(): void {
    if (this.request && !this.isStopped) this.onmessage?.({ data: layoutKnowledgeMap(this.request) })
  }

  terminate(): void {
    this.isStopped = true
  }
}

beforeEach(() => {
  Object.assign(layoutWorkers, { started: [], isBusy: false })
  vi.stubGlobal('Worker', LayoutWorker)
})

// The worker in which the map is laid out, so that the interface never waits for it. Errors reach its `onerror`.

import { layoutKnowledgeMap } from './layoutKnowledgeMap.ts'
import type { LayoutWorkerRequest } from './layoutMessages.ts'

addEventListener('message', ({ data }: MessageEvent<LayoutWorkerRequest>) => postMessage(layoutKnowledgeMap(data)))

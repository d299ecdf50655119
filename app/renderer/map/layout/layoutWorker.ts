// The worker in which the map is laid out, so that the interface never waits for it. What it throws, its caller hears.

import { layoutKnowledgeMap } from './layoutKnowledgeMap.ts'
import type { LayoutWorkerRequest } from './layoutMessages.ts'

addEventListener('message', ({ data }: MessageEvent<LayoutWorkerRequest>) => postMessage(layoutKnowledgeMap(data)))

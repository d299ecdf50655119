// The commands that transcribe audio and video sources and allow the window to play their files.

import type { TranscriptCleanup } from '@quillmere/core/bridge/transcription.ts'
import { list, number, optional, record, text } from '../arguments.ts'
import { registerCommand } from '../commands/registry.ts'
import { allowMediaFile } from '../protocol.ts'
import { validateMediaPath } from './media.ts'
import { writeCleanup } from './segments.ts'
import { transcribeMedia, transcribeRemote } from './transcribe.ts'

registerCommand('transcribe_media', { input: record({ bookId: text, mediaPath: text, key: text }) }, ({ input }) =>
  transcribeMedia(input),
)

registerCommand('transcribe_remote', { input: record({ bookId: text, audioUrl: text, key: text }) }, ({ input }) =>
  transcribeRemote(input),
)

const cleanup = record<TranscriptCleanup>({ idx: number, cleanText: text, paragraph: number })

registerCommand(
  'write_transcript_cleanup',
  { bookId: text, updates: optional(list(cleanup)) },
  async ({ bookId, updates = [] }) => {
    // Missing and empty updates both end here without touching the book, and the command still
    // succeeds.
    if (updates.length > 0) await writeCleanup(bookId, updates)
  },
)

registerCommand('allow_media_file', { path: text }, async ({ path }) => {
  // Validation comes first: if it rejects, neither form of the path is allowed.
  allowMediaFile(await validateMediaPath(path))
  // The path as given is allowed as well as the one that validation returned, because the two may
  // be spelled differently and the window knows the one it sent.
  allowMediaFile(path)
})

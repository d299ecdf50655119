// Every command that the interface can send to the main process. Each has one row here and one handler there.
// Both sides import this table, so a misspelt name or a wrong field does not compile.

import type { AgentAttachment } from '../agent/attachments.ts'
import type { AgentSession, ChatQuote, SessionSummary } from '../agent/protocol.ts'
import type { ChapterChunk, ChunkContext, ParagraphChunk, Sentence } from '../commands/chapterChunks.ts'
import type { BookMove } from '../commands/library.ts'
import type { BatchStatement } from '../db/connection.ts'
import type { FtsRequest, ScoredChunk } from '../fts/searchRequest.ts'
import type { UiLanguage } from '../language.ts'
import type { ChunkEmbedding, VectorAnswer, VectorRequest } from '../vector/chunkVectors.ts'
import type { HistoryState, RemovedPart, RootConcerns, WikiImage, WikiTreeEntry } from '../wiki/folderProtocol.ts'
import type { RelayStatus } from './events.ts'
import type { PreviewState } from './preview.ts'
import type { TranscriptCleanup, TranscriptSegment } from './transcription.ts'

type NoArguments = Record<string, never>

/** The user enters this code in the outside assistant, which then gets access to the application. */
export interface PairingCode {
  code: string
  /** Milliseconds since the epoch. */
  expires_at: number
}

export interface Commands {
  get_api_key: { args: { provider: string }; result: string }
  /** An empty or missing key deletes the stored one. */
  set_api_key: { args: { provider: string; key?: string }; result: null }
  set_ui_language: { args: { lang: UiLanguage }; result: null }
  /** The interface's answer to a tool call that came as an event. */
  mcp_tool_result: { args: { id: number; ok: boolean; result?: unknown; error?: string | null }; result: null }
  /** Returns the token and the port as JSON text. */
  get_extension_import_token: { args: NoArguments; result: string }
  /** Returns the address of a page that plays the video in a frame. */
  get_youtube_player_url: { args: { videoId: string }; result: string }
  check_youtube_embeddable: { args: { videoId: string }; result: boolean }
  relay_status: { args: NoArguments; result: RelayStatus }
  relay_set_lang: { args: { lang: UiLanguage }; result: null }
  relay_request_pairing_code: { args: NoArguments; result: PairingCode }
  /** Runs all statements or none. */
  db_execute_batch: { args: { statements?: readonly BatchStatement[] }; result: null }
  /** Deletes the book and all its rows in other tables. */
  delete_book_with_degrade: { args: { input: { bookId: string } }; result: null }
  /** Deletes the topic. Its books stay in the library. */
  delete_topic_with_degrade: { args: { topicId: string }; result: null }
  move_book_to_topic: {
    args: { input: Omit<BookMove, 'topicId'> & { topicId?: string | null } }
    result: null
  }
  /** Replaces the stored passages of the chapter. */
  write_chapter_phase1: {
    args: {
      chapterChunk: ChapterChunk
      paragraphChunks?: readonly ParagraphChunk[]
      sentences?: readonly Sentence[]
    }
    result: null
  }
  update_chunk_contexts_batch: { args: { items?: readonly ChunkContext[] }; result: null }
  search_similar_chunks: { args: VectorRequest; result: VectorAnswer }
  search_chunks_fts: { args: FtsRequest; result: { results: ScoredChunk[] } }
  /** Returns how many passages of the book were missing in the full-text index. */
  backfill_chunk_fts: { args: { bookId: string }; result: number }
  /** Stores all vectors or none. */
  write_chunk_embeddings_batch: { args: { embeddings?: readonly ChunkEmbedding[] }; result: null }
  /** Throws for a folder that must not be a wiki. Returns what the user must be asked about first. */
  wiki_check_root: { args: { root: string }; result: RootConcerns }
  /** Gives a folder the guide and the page folders that it lacks. */
  wiki_seed: { args: { root: string; lang?: string }; result: null }
  /** Returns the folders and pages in no particular order. */
  wiki_list_tree: { args: { root: string }; result: WikiTreeEntry[] }
  wiki_read_file: { args: { root: string; rel: string }; result: string }
  /** Returns the text of each page, null for one that cannot be read. */
  wiki_read_files: { args: { root: string; rels: string[] }; result: Array<string | null> }
  wiki_read_image: { args: { root: string; rel: string }; result: WikiImage }
  /** With `base`, only a page that holds exactly that text is replaced. Commits unless `commit` is false. */
  wiki_write_file: {
    args: { root: string; rel: string; content: string; commit?: boolean; base?: string | undefined }
    result: null
  }
  /** Throws if the page exists. */
  wiki_create_file: {
    args: {
      root: string
      rel: string
      content: string
      commit?: boolean | undefined
      olderMarkdown?: Uint8Array | undefined
    }
    result: null
  }
  /**
   * With `base`, only a page with exactly that text is deleted. Returns the older markdown that a topic had beside
   * its native document, for `wiki_create_file` to put back. With `renamedTo`, that moves beside the document there.
   */
  wiki_delete_file: {
    args: {
      root: string
      rel: string
      commit?: boolean | undefined
      base?: string | undefined
      renamedTo?: string | undefined
    }
    result: Uint8Array | null
  }
  /** Makes a folder directly under the root. */
  wiki_ensure_dir: { args: { root: string; dir: string }; result: null }
  /** Makes all folders above a page that are missing. */
  wiki_ensure_folder_of: { args: { root: string; rel: string }; result: null }
  /** Commits the whole folder; `rel` only goes into the message. */
  wiki_commit: { args: { root: string; rel?: string | null; message?: string | null }; result: null }
  /**
   * A write succeeds even if its commit fails. `wiki_history` tells whether the last commit succeeded, and whether git
   * records the pages.
   */
  wiki_history: { args: { root: string; rels: string[] }; result: HistoryState }
  /** Commits pending changes. Throws if the history does not hold what a tool is about to remove. */
  wiki_keep_in_history: { args: { root: string; rels: string[]; removed: RemovedPart }; result: null }
  /** Returns the sentences that are spoken in the recording, and stores them for the book. */
  transcribe_media: {
    args: { input: { bookId: string; mediaPath: string; key: string } }
    result: TranscriptSegment[]
  }
  /** `mediaPath` is the downloaded episode. */
  transcribe_remote: {
    args: { input: { bookId: string; audioUrl: string; key: string } }
    result: { segments: TranscriptSegment[]; mediaPath: string }
  }
  write_transcript_cleanup: { args: { bookId: string; updates?: readonly TranscriptCleanup[] }; result: null }
  /** Lets the window play this audio or video file until the application ends. */
  allow_media_file: { args: { path: string }; result: null }
  /** Starts the assistant's process early, so that the first `agent_start` is as fast as later ones. */
  agent_prepare: { args: NoArguments; result: null }
  /** Opens the stored chat `open`, or begins a new one. */
  agent_start: { args: { open?: string; model?: string; allowBash?: boolean }; result: AgentSession }
  /** The answer itself arrives as events. */
  agent_send: { args: { text?: string; attachments?: readonly AgentAttachment[]; quote?: ChatQuote }; result: null }
  agent_stop: { args: NoArguments; result: null }
  /** Answers a question or a confirmation that came as an event. */
  agent_answer: { args: { id: string; value?: unknown }; result: null }
  agent_set_model: { args: { model: string }; result: null }
  agent_close: { args: NoArguments; result: null }
  agent_list_sessions: { args: NoArguments; result: SessionSummary[] }
  agent_rename_session: { args: { path: string; name?: string }; result: null }
  agent_delete_session: { args: { path: string }; result: null }
  /** Takes a local file, or the content of one without a path, such as a pasted picture. */
  agent_attach_add: {
    args: { path?: string; bytes?: Uint8Array; name?: string; mime?: string }
    result: AgentAttachment
  }
  /** Stores the text of an attachment beside it and returns the path. */
  agent_attach_text: { args: { id: string; name?: string; text: string }; result: string }
  agent_attach_remove: { args: { id: string }; result: null }
  agent_attach_open: { args: { path: string }; result: null }
  /** Returns the path of the local copy. */
  download_article_image: {
    args: { url: string; destDir: string; fileName: string; referer?: string }
    result: string
  }
  /** Opens the page of an answer; what it finds comes as events. Ends an earlier capture. */
  zhihu_fetch_run: { args: { answerUrl: string; visible?: boolean }; result: null }
  zhihu_fetch_close: { args: NoArguments; result: null }
  /** The two commands below exist only in a development build. */
  preview_git_state: { args: NoArguments; result: PreviewState }
  preview_switch: { args: { branch: string }; result: { newSha: string; mainProcessChanged: boolean } }
}

export type CommandName = keyof Commands

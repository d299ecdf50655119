// The commands of the wiki folder. Each call names the folder: the main process remembers none.

import { inLanguage } from '@quillmere/core/wiki/folder/failure.ts'
import { type CommitOutcome, onCommit, wikiCommit } from '@quillmere/core/wiki/folder/git.ts'
import { wikiHistory, wikiKeepInHistory } from '@quillmere/core/wiki/folder/history.ts'
import { wikiReadImage } from '@quillmere/core/wiki/folder/images.ts'
import { wikiCreateFile, wikiDeleteFile, wikiReadFile, wikiWriteFile } from '@quillmere/core/wiki/folder/pages.ts'
import { wikiCheckRoot } from '@quillmere/core/wiki/folder/rootChoice.ts'
import { wikiSeed } from '@quillmere/core/wiki/folder/seed.ts'
import { wikiEnsureDir, wikiEnsureFolderOf, wikiListTree } from '@quillmere/core/wiki/folder/tree.ts'
import type { HistoryState, RemovedPart } from '@quillmere/core/wiki/folderProtocol.ts'
import { bytes, type Check, flag, list, optional, text } from '../arguments.ts'
import { emit } from '../ipc.ts'
import { isUiEn, tr } from '../language.ts'
import { registerCommand } from './registry.ts'

/**
 * The two fields that name one file, shared by the commands that work on a single page or image.
 */
const page = { root: text, rel: text }
/**
 * Lets through just the three words of the type, and otherwise throws an error that names the
 * argument.
 */
const removedPart: Check<RemovedPart> = (value, name) => {
  if (value === 'nothing' || value === 'a part' || value === 'all') return value
  throw new Error(`BAD_ARGS: ${name} must be "nothing", "a part" or "all"`)
}

registerCommand('wiki_check_root', { root: text }, ({ root }) => localised(wikiCheckRoot(root)))

registerCommand('wiki_seed', { root: text, lang: optional(text) }, ({ root, lang }) => localised(wikiSeed(root, lang)))

registerCommand('wiki_list_tree', { root: text }, ({ root }) => localised(wikiListTree(root)))

registerCommand('wiki_read_file', page, ({ root, rel }) => localised(wikiReadFile(root, rel)))

// A file that cannot be read becomes null in its place, so one failure does not lose the others
// and the answer keeps the order and length of rels: for a readable, a missing and a readable page
// it is text, null, text. No read error gets out, so there is nothing to translate.
registerCommand('wiki_read_files', { root: text, rels: list(text) }, ({ root, rels }) =>
  Promise.all(rels.map((rel) => wikiReadFile(root, rel).catch(() => null))),
)

registerCommand('wiki_read_image', page, ({ root, rel }) => localised(wikiReadImage(root, rel)))

registerCommand(
  'wiki_write_file',
  { ...page, content: text, commit: optional(flag), base: optional(text) },
  ({ root, rel, content, commit, base }) => localised(wikiWriteFile(root, rel, content, { commit, base })),
)

registerCommand(
  'wiki_create_file',
  { ...page, content: text, commit: optional(flag), olderMarkdown: optional(bytes) },
  ({ root, rel, content, ...options }) => localised(wikiCreateFile(root, rel, content, options)),
)

registerCommand(
  'wiki_delete_file',
  { ...page, commit: optional(flag), base: optional(text), renamedTo: optional(text) },
  ({ root, rel, ...options }) => localised(wikiDeleteFile(root, rel, options)),
)

registerCommand('wiki_ensure_dir', { root: text, dir: text }, ({ root, dir }) => localised(wikiEnsureDir(root, dir)))

registerCommand('wiki_ensure_folder_of', page, ({ root, rel }) => localised(wikiEnsureFolderOf(root, rel)))

// The outcome is dropped, so the interface gets null even when nothing was committed. Only a
// rejection reaches it as an error.
registerCommand(
  'wiki_commit',
  { root: text, rel: optional(text), message: optional(text) },
  async ({ root, rel, message }) => void (await localised(wikiCommit(root, rel, message))),
)

// The outcome carries its reason in both languages, so it goes through stateOf before it is sent.
registerCommand('wiki_history', { root: text, rels: list(text) }, async ({ root, rels }) =>
  stateOf(await localised(wikiHistory(root, rels))),
)

registerCommand(
  'wiki_keep_in_history',
  { root: text, rels: list(text), removed: removedPart },
  ({ root, rels, removed }) => localised(wikiKeepInHistory(root, rels, removed)),
)

// This listener is added once, when the module loads. The states 'committed' and 'none' stay
// silent; any other is sent to the interface as an event, because no command result would carry
// it.
onCommit((outcome) => {
  if (outcome.state !== 'committed' && outcome.state !== 'none') emit('wiki-not-committed', stateOf(outcome))
})

/**
 * Builds a new object with the reason in the language set at this moment. Text that was already
 * sent does not change when the language does.
 */
function stateOf({ state, reason }: CommitOutcome): HistoryState {
  return { state, reason: tr(reason.zh, reason.en) }
}

/**
 * Takes work that has already started and passes its result through unchanged. The language is
 * read only when the work fails, so a switch during a long call still counts. An error thrown
 * before there is a promise is not translated here.
 */
function localised<T>(work: Promise<T>): Promise<T> {
  return work.catch((error) => {
    throw inLanguage(error, isUiEn() ? 'en' : 'zh')
  })
}

// The commands of the wiki folder. Each is told the folder: the main process remembers none between calls.

import { inLanguage } from '@quillmere/core/wiki/folder/failure.ts'
import { wikiCommit, wikiCommitFailedSince } from '@quillmere/core/wiki/folder/git.ts'
import { wikiReadImage } from '@quillmere/core/wiki/folder/images.ts'
import { wikiCreateFile, wikiDeleteFile, wikiReadFile, wikiWriteFile } from '@quillmere/core/wiki/folder/pages.ts'
import { wikiSeed } from '@quillmere/core/wiki/folder/seed.ts'
import { wikiEnsureDir, wikiListTree } from '@quillmere/core/wiki/folder/tree.ts'
import { bytes, flag, list, number, optional, text } from '../arguments.ts'
import { isUiEn } from '../language.ts'
import { registerCommand } from './registry.ts'

const page = { root: text, rel: text }

registerCommand('wiki_seed', { root: text, lang: optional(text) }, ({ root, lang }) => localised(wikiSeed(root, lang)))

registerCommand('wiki_list_tree', { root: text }, ({ root }) => localised(wikiListTree(root)))

registerCommand('wiki_read_file', page, ({ root, rel }) => localised(wikiReadFile(root, rel)))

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
  { ...page, commit: optional(flag), base: optional(text) },
  ({ root, rel, commit, base }) => localised(wikiDeleteFile(root, rel, { commit, base })),
)

registerCommand('wiki_ensure_dir', { root: text, dir: text }, ({ root, dir }) => localised(wikiEnsureDir(root, dir)))

registerCommand('wiki_commit', { root: text, rel: optional(text), message: optional(text) }, ({ root, rel, message }) =>
  localised(wikiCommit(root, rel, message)),
)

registerCommand('wiki_commit_failed_since', { root: text, since: number }, ({ root, since }) =>
  localised(wikiCommitFailedSince(root, since)),
)

function localised<T>(work: Promise<T>): Promise<T> {
  return work.catch((error) => {
    throw inLanguage(error, isUiEn() ? 'en' : 'zh')
  })
}

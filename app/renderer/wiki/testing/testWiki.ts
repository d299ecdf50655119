// For tests: a desktop shell with a real wiki folder behind the main process's own folder commands, and the real
// database and library commands of `testLibrary.ts`.
//
//   const wiki = await resetWiki({ 'concepts/Light.md': 'Waves.\n' })   now the folder of `useWikiStore`
//   wiki.write(rel, text), wiki.read(rel), wiki.files(), wiki.commits()  as another program would
//   const mend = wiki.fail('wiki_write_file', rel)                      until `mend()`
//   wiki.before('wiki_write_file', async () => …)                       to hold a command, or get in its way

import type { CommandName } from '@quillmere/core/bridge/commands.ts'
import type { Row } from '@quillmere/core/db/connection.ts'
import type { FolderFiles, TestFolder } from '@quillmere/core/wiki/folder/testing/testFolderTypes.ts'
import type { RemovedPart } from '@quillmere/core/wiki/folderProtocol.ts'
import { afterAll } from 'vitest'
import { currentUiLanguage } from '../../i18n/index.ts'
import { database, resetLibrary } from '../../library/testing/testLibrary.ts'
import { currentPlatform, setPlatform } from '../../platform/index.ts'
import { useWikiStore } from '../useWikiStore.ts'
import { setWikiRoot } from '../wikiService.ts'

export { database }

type WikiCommand = Extract<CommandName, `wiki_${string}`>

export interface WikiCall {
  command: WikiCommand
  root: string
  rel?: string
  rels?: string[]
  content?: string
  commit?: boolean
  base?: string
  dir?: string
  lang?: string
  message?: string
  removed?: RemovedPart
}

export interface TestWiki extends TestFolder {
  /** Every folder command so far, in the order in which they began. A read of many pages is listed page by page. */
  readonly calls: WikiCall[]
  /** Lets the command wait for `hook`, and fail when that does. Returns the function that takes the hook off. */
  before(command: WikiCommand, hook: (call: WikiCall) => unknown): () => void
  /** Makes the command fail with "disk failure", for one page or for all. Returns the function that mends it. */
  fail(command: WikiCommand, rel?: string): () => void
}

// The modules are named by variables, so that Node's types stay out of the interface's.
const modules = [
  'failure',
  'git',
  'history',
  'images',
  'pages',
  'rootChoice',
  'seed',
  'tree',
  'testing/testFolder',
].map((name) => `@quillmere/core/wiki/folder/${name}.ts`)
const core = Object.assign({}, ...(await Promise.all(modules.map((path) => import(path)))))

const commands: Record<WikiCommand, (call: WikiCall) => Promise<unknown>> = {
  wiki_check_root: ({ root }) => core.wikiCheckRoot(root),
  wiki_seed: ({ root, lang }) => core.wikiSeed(root, lang),
  wiki_list_tree: ({ root }) => core.wikiListTree(root),
  wiki_read_file: ({ root, rel }) => core.wikiReadFile(root, rel),
  // The pages are read one by one, so that a test can count, hold or fail each read.
  wiki_read_files: ({ root, rels = [] }) =>
    Promise.all(rels.map((rel) => run({ command: 'wiki_read_file', root, rel }).catch(() => null))),
  wiki_read_image: ({ root, rel }) => core.wikiReadImage(root, rel),
  wiki_write_file: ({ root, rel, content, commit, base }) => core.wikiWriteFile(root, rel, content, { commit, base }),
  wiki_create_file: ({ root, rel, content, ...options }) => core.wikiCreateFile(root, rel, content, options),
  wiki_delete_file: ({ root, rel, ...options }) => core.wikiDeleteFile(root, rel, options),
  wiki_ensure_dir: ({ root, dir }) => core.wikiEnsureDir(root, dir),
  wiki_ensure_folder_of: ({ root, rel }) => core.wikiEnsureFolderOf(root, rel),
  wiki_commit: ({ root, rel, message }) => core.wikiCommit(root, rel, message),
  wiki_history: async ({ root, rels }) => {
    const { state, reason } = await core.wikiHistory(root, rels)
    return { state, reason: reason[currentUiLanguage()] }
  },
  wiki_keep_in_history: ({ root, rels, removed }) => core.wikiKeepInHistory(root, rels, removed),
}

const folders: TestFolder[] = []
const hooks = new Set<(call: WikiCall) => unknown>()
const running = new Set<Promise<unknown>>()
let calls: WikiCall[] = []

/** Starts over with a new folder of these files and a library of these sources. */
export async function resetWiki(files: FolderFiles = {}, books: Row[] = []): Promise<TestWiki> {
  const folder: TestFolder = core.makeTestFolder(files)
  folders.push(folder)
  hooks.clear()
  await resetLibrary(books)
  await database.connection.execute('DELETE FROM wiki_page_state')
  await setWikiRoot(folder.root)
  useWikiStore.setState({ dirty: false, lastExternalWrite: null, lastRelMoves: null })
  await useWikiStore.getState().loadRoot()
  calls = []

  function before(command: WikiCommand, hook: (call: WikiCall) => unknown): () => void {
    const entry = (call: WikiCall) => call.command === command && hook(call)
    hooks.add(entry)
    return () => void hooks.delete(entry)
  }
  const fail = (command: WikiCommand, rel?: string) =>
    before(command, (call) => {
      if (rel === undefined || call.rel === rel) throw new Error('disk failure')
    })
  return { ...folder, calls, before, fail }
}

async function run(call: WikiCall): Promise<unknown> {
  if (call.command !== 'wiki_read_files') calls.push(call)
  for (const hook of [...hooks]) await hook(call)
  const result = commands[call.command](call)
  running.add(result)
  try {
    return (await result) ?? null
  } catch (error) {
    throw core.inLanguage(error, currentUiLanguage())
  } finally {
    running.delete(result)
  }
}

const libraryPlatform = currentPlatform()
setPlatform({
  ...libraryPlatform,
  invoke: (command, args) =>
    command in commands ? (run({ command, ...args } as WikiCall) as never) : libraryPlatform.invoke(command, args),
})

afterAll(async () => {
  await Promise.allSettled(running)
  for (const folder of folders) folder.dispose()
})

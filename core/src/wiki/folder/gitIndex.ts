// Lists the files of the folder that git records, and those that have changed since. One listing shows all of it, and
// conflicts too, since a tool's call waits for every process that is started here.

import { DRAFT_GLOB } from '../../files/replaceFile.ts'
import { pipeGit } from './runGit.ts'

export interface GitIndex {
  hasConflicts: boolean
  /** True if git records commits of repositories inside the folder, which the user's own `git add` may have added. */
  hasRepositories: boolean
  /** The input for `git update-index` so that it records the folder as it is, without repositories inside it. */
  changes: Buffer
  /**
   * Returns false for ignored files, for files that git was told to skip, and for files in a repository inside the
   * folder.
   */
  records(file: string): boolean
}

// A page that is being replaced at this moment has a draft beside it.
const LISTING = ['ls-files', '-v', '-z', '--stage', '--cached', '--others', '--modified', '--deleted']
const UNLISTED = ['--exclude-standard', '--exclude', DRAFT_GLOB]
/** An entry of the listing: a letter, a blank, the mode, hash and stage of a file that git follows, and the path. */
const ENTRY = /^(.) (?:(\d+) \w+ \d\t)?(.*)$/s
/** The mode under which git records the commit of another repository. */
const REPOSITORY = '160000'

export async function readGitIndex(root: string): Promise<GitIndex> {
  const listed = (await pipeGit(root, [...LISTING, ...UNLISTED])).toString('latin1')
  const recorded = new Set<string>()
  const [known, added]: [string[], string[]] = [[], []]
  let [hasConflicts, hasRepositories] = [false, false]
  for (const entry of listed.split('\0')) {
    const [, letter = '', mode, path = ''] = entry.match(ENTRY) ?? []
    // "M" stands for a conflict, "H" for a file that git follows, "C" for a changed one, "R" for a removed one and "?"
    // for a new one, or for a repository if a slash ends its path.
    if (/m/i.test(letter)) hasConflicts = true
    if (mode === REPOSITORY) hasRepositories = true
    if (letter === 'H' && mode !== REPOSITORY) recorded.add(comparable(Buffer.from(path, 'latin1').toString()))
    if (letter === 'R' || (letter === 'C' && mode !== REPOSITORY)) known.push(`${path}\0`)
    if (letter === '?' && !path.endsWith('/')) added.push(`${path}\0`)
  }
  return {
    hasConflicts,
    hasRepositories,
    // Where a folder has replaced a file, git must forget the file before it takes those in the folder.
    changes: Buffer.from([...known, ...added].join(''), 'latin1'),
    records: (file) => recorded.has(comparable(file)),
  }
}

/** On disks that ignore the case of names, git keeps the old name after a rename that changes only the case. */
function comparable(file: string): string {
  return process.platform === 'linux' ? file : file.normalize('NFC').toLowerCase()
}

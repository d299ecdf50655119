// Lists the files of the folder that the next commit records, and the repositories in it that no commit may look into.

import { DRAFT_GLOB } from '../../files/replaceFile.ts'
import { pipeGit } from './runGit.ts'

export interface GitIndex {
  hasConflicts: boolean
  /**
   * The paths for `git add`: the whole folder, except for the repositories inside it, the drafts of pages that are
   * being replaced at this moment, and the files in which a Mac keeps the look of its folder windows.
   */
  paths: Buffer
  /**
   * Returns false for ignored files, for files that git was told to skip, and for files in a repository inside the
   * folder.
   */
  records(file: string): boolean
}

const LISTING = ['ls-files', '-v', '-z', '--stage', '--cached', '--others', '--exclude-standard']
/** An entry of the listing: a letter, a blank, the mode, hash and stage of a file that git follows, and the path. */
const ENTRY = /^(.) (?:(\d+) \w+ \d\t)?(.*)$/s
/** The mode under which git records the commit of another repository, as the user's own `git add` may have done. */
const REPOSITORY = '160000'

export async function readGitIndex(root: string): Promise<GitIndex> {
  const listed = (await pipeGit(root, LISTING)).toString('latin1')
  const recorded = new Set<string>()
  const paths = ['.', `:(exclude,glob)**/${DRAFT_GLOB}`, ':(exclude,glob)**/.DS_Store']
  let hasConflicts = false
  for (const entry of listed.split('\0')) {
    const [, letter = '', mode, path = ''] = entry.match(ENTRY) ?? []
    // "M" stands for a conflict, "H" for a file that git follows and "?" for a new one. Only a repository's path ends
    // with a slash.
    if (/m/i.test(letter)) hasConflicts = true
    if (mode === REPOSITORY || path.endsWith('/')) paths.push(`:(exclude,literal)${path.replace(/\/$/, '')}`)
    else if (letter === 'H' || letter === '?') recorded.add(comparable(Buffer.from(path, 'latin1').toString()))
  }
  return {
    hasConflicts,
    paths: Buffer.from(paths.join('\0'), 'latin1'),
    records: (file) => recorded.has(comparable(file)),
  }
}

/** On disks that ignore the case of names, git keeps the old name after a rename that changes only the case. */
function comparable(file: string): string {
  return process.platform === 'linux' ? file : file.normalize('NFC').toLowerCase()
}

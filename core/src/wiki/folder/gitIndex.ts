// Lists the files of the folder that git records. The same listing also shows conflicts, since a tool's call waits for
// every process that is started here.

export interface GitIndex {
  hasConflicts: boolean
  /** False for ignored files, for files that git was told to skip, and for files in a repository inside the folder. */
  records(file: string): boolean
}

/** `runGit` resolves to git's output. */
export async function readGitIndex(
  root: string,
  runGit: (root: string, args: readonly string[]) => Promise<string>,
): Promise<GitIndex> {
  // Each entry is a letter, a blank and the path. "M" stands for a conflict and "H" for a file that git follows.
  const entries = (await runGit(root, ['ls-files', '-v', '-z'])).split('\0')
  const recorded = new Set(entries.filter((entry) => entry.startsWith('H ')).map((entry) => comparable(entry.slice(2))))
  return {
    hasConflicts: entries.some((entry) => /^m /i.test(entry)),
    records: (file) => recorded.has(comparable(file)),
  }
}

/** On disks that ignore the case of names, git keeps the old name after a rename that changes only the case. */
function comparable(file: string): string {
  return process.platform === 'linux' ? file : file.normalize('NFC').toLowerCase()
}

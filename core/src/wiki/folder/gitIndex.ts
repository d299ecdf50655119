// Which files of the folder git records. One listing also tells of conflicts, since every process that a tool's call
// has to wait for counts.

export interface GitIndex {
  hasConflicts: boolean
  /** False for an ignored file, for one that git has been told to pass over, and for any in a repository of its own. */
  records(file: string): boolean
}

/** `runGit` answers what git printed. */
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

/** After a rename that only changes capitals, git goes on using the old name where the disk does not tell them apart. */
function comparable(file: string): string {
  return process.platform === 'linux' ? file : file.normalize('NFC').toLowerCase()
}

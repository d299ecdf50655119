// Finds the settings of a repository that may make git run a program. A setting passes only if it is known to be
// harmless: too many can name a program, or a file with further settings.

/**
 * The settings that `git init`, `git clone` and everyday use write into a repository: the keys of each section, or "*"
 * for all.
 */
const HARMLESS = new Map([
  ['branch', '*'],
  ['color', '*'],
  ['commit', 'gpgsign'],
  [
    'core',
    'abbrev autocrlf bare checkstat eol filemode fscache hidedotfiles ignorecase logallrefupdates longpaths ' +
      'precomposeunicode preloadindex quotepath repositoryformatversion safecrlf sharedrepository sparsecheckout ' +
      'sparsecheckoutcone symlinks trustctime untrackedcache worktree',
  ],
  ['extensions', 'compatobjectformat objectformat refstorage relativeworktrees worktreeconfig'],
  ['gc', 'auto autodetach'],
  ['gui', 'geometry wmstate'],
  ['init', 'defaultbranch'],
  ['lfs', 'access repositoryformatversion'],
  ['pull', 'ff rebase'],
  ['push', 'autosetupremote default followtags'],
  ['remote', 'fetch gh-resolved mirror prune push pushurl tagopt url'],
  ['submodule', 'active branch url'],
  ['user', '*'],
])

/** `listed` is what `git config --null --list` prints. Returns a line for each setting that is not known as harmless. */
export function doubtfulSettings(listed: string): string[] {
  const settings = listed.split('\0').filter((setting) => setting !== '' && !isHarmless(setting))
  return settings.map((setting) => setting.replace('\n', ' = '))
}

function isHarmless(setting: string): boolean {
  const [name = ''] = setting.split('\n')
  const keys = HARMLESS.get(name.slice(0, name.indexOf('.')))
  return keys === '*' || keys?.split(' ').includes(name.slice(name.lastIndexOf('.') + 1)) === true
}

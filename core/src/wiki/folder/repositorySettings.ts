// Reads a repository's settings without git, and finds those that may make git run a program. A setting passes only if
// it is known to be harmless: too many can name a program, or a file with further settings.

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
const HEADING = /^\[([a-z\d-]+)(?:[ \t]+"((?:[^"\\]|\\.)*)")?\]$/i
const SETTING = /^([a-z][a-z\d-]*)[ \t]*(?:=.*)?$/i

/** `text` is that of a file "config". Returns a line for each setting. */
export function doubtfulSettings(text: string): string[] {
  const lines = text.split('\n').map((line) => line.trim())
  const written = lines.filter((line) => line !== '' && !/^[#;]/.test(line))
  const doubtful: string[] = []
  let [section, prefix] = ['', '']
  for (const [at, line] of written.entries()) {
    const [heading, name = '', part] = line.match(HEADING) ?? []
    if (heading) {
      section = name.toLowerCase()
      prefix = part === undefined ? `${name}.` : `${name}.${part}.`
      continue
    }
    const key = line.match(SETTING)?.[1]
    // Git may read such a line in another way, and then also all lines after it: a backslash makes the next line part
    // of the value.
    if (!key || line.endsWith('\\')) return [...doubtful, ...written.slice(at)]
    if (!isHarmless(section, key.toLowerCase())) doubtful.push(prefix + line)
  }
  return doubtful
}

function isHarmless(section: string, key: string): boolean {
  const keys = HARMLESS.get(section)
  return keys === '*' || keys?.split(' ').includes(key) === true
}

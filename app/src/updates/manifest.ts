// Reads the file in which the update feed announces its newest version: the small part of YAML that the feed uses.

export interface PackageFile {
  url: string
  /** The file's SHA-512 in Base64. */
  sha512: string
  /** The file's size, which is used if the server does not send the length. */
  size?: number
}

export interface UpdateManifest {
  version: string
  files: PackageFile[]
  path?: string
  sha512?: string
  releaseDate?: string
  releaseNotes?: string
}

const TEXT_KEYS = ['path', 'sha512', 'releaseDate', 'releaseNotes'] as const

export function parseUpdateManifest(text: string): UpdateManifest {
  const lines = text.replace(/\r\n?/g, '\n').split('\n')
  const texts: Record<string, string> = {}
  let files: PackageFile[] = []
  for (const [index, line] of lines.entries()) {
    const entry = readEntry(line)
    if (!entry) continue
    if (entry.key === 'files') files = readFiles(blockBelow(lines, index))
    else if (entry.key === 'releaseNotes') texts.releaseNotes = readNotes(entry.rest, blockBelow(lines, index))
    else texts[entry.key] = scalar(entry.rest)
  }
  if (!texts.version || files.length === 0) throw new Error('更新清单格式不对（缺 version 或 files）')
  const given = TEXT_KEYS.filter((key) => texts[key]).map((key) => [key, texts[key]])
  return { version: texts.version, files, ...Object.fromEntries(given) }
}

/** Returns the key of a line and what follows it, or null for indented lines, which belong to the key above them. */
function readEntry(line: string): { key: string; rest: string } | null {
  const [, key, rest] = /^(\w+):(.*)$/.exec(line) ?? []
  return key !== undefined && rest !== undefined ? { key, rest } : null
}

function blockBelow(lines: readonly string[], index: number): string[] {
  const below = lines.slice(index + 1)
  const end = below.findIndex((line) => /^\S/.test(line))
  return end === -1 ? below : below.slice(0, end)
}

function readFiles(block: readonly string[]): PackageFile[] {
  const files: Array<Partial<PackageFile>> = []
  for (const line of block) {
    const [, dash, content = ''] = /^\s*(-?)\s*(.*)$/.exec(line) ?? []
    if (dash) files.push({})
    const entry = readEntry(content)
    const file = files.at(-1)
    if (!entry || !file) continue
    if (entry.key === 'url' || entry.key === 'sha512') file[entry.key] = scalar(entry.rest)
    else if (entry.key === 'size') file.size = Number(scalar(entry.rest))
  }
  return files.filter((file): file is PackageFile => Boolean(file.url && file.sha512))
}

function readNotes(rest: string, block: readonly string[]): string {
  const style = /^[|>](?=[-+]?$)/.exec(rest.trim())?.[0]
  if (!style) return scalar(rest)
  const indents = block.filter((line) => line.trim() !== '').map((line) => line.search(/\S/))
  const indent = Math.min(...indents)
  return block
    .map((line) => line.slice(indent))
    .join(style === '|' ? '\n' : ' ')
    .trimEnd()
}

const ESCAPES: Record<string, string> = { n: '\n', t: '\t', '"': '"', '\\': '\\' }

function scalar(text: string): string {
  const value = text.trim()
  if (/^'.*'$/.test(value)) return value.slice(1, -1).replaceAll("''", "'")
  if (/^".*"$/.test(value)) return value.slice(1, -1).replace(/\\([nt"\\])/g, (_, letter) => ESCAPES[letter] ?? '')
  return value
}

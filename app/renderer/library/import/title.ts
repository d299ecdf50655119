// The title under which a source is stored, and the names of files from which it may come.

export const UNTITLED_EPISODE = '未命名单集'
const MAX_TITLE_LENGTH = 120

/** The names that scanners and programs give to what nobody has named. */
const LOW_INFO_TITLE_PREFIXES = ['扫描件', '文档', '未命名', 'scan', 'untitled', 'document', 'img', 'doc']

/** Returns the first line with single blanks, cut to a length that a list can show. */
export function cleanImportTitle(text: string): string {
  const [line = ''] = text.split(/[\r\n]/, 1)
  const title = line.replace(/\s+/g, ' ').trim()
  if (title.length <= MAX_TITLE_LENGTH) return title || '未知书名'
  const halfCharacter = /[\uD800-\uDBFF]$/
  return `${title.slice(0, MAX_TITLE_LENGTH).replace(halfCharacter, '').trimEnd()}…`
}

/** Returns whether a title says nothing about the document. */
export function isLowInfoTitle(title: string): boolean {
  const trimmed = title.trim()
  return (
    trimmed.length < 4 ||
    /^[0-9\-_.\s年月日]*$/.test(trimmed) ||
    LOW_INFO_TITLE_PREFIXES.some((prefix) => trimmed.toLowerCase().startsWith(prefix))
  )
}

/** Returns the extension in lower case, or the whole path where there is no dot. */
export function fileExtension(path: string): string {
  return path.slice(path.lastIndexOf('.') + 1).toLowerCase()
}

export function pathBaseName(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
}

/** Returns the file's name without its last extension. */
export function fileStem(path: string): string {
  return pathBaseName(path).replace(/\.[^.]*$/, '')
}

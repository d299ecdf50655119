// Finds the imports and exports in the tokens of a React module, and syntax that its frame cannot run.

export interface SourceToken {
  /** The token's kind: "name", "string", or the keyword or punctuation mark itself. */
  label: string
  /** The token as it is written: a string keeps its quotes. */
  text: string
  offset: number
  /** True outside of all functions. */
  isTopLevel: boolean
}

export interface ImportRef {
  /** The path of the package; empty for a dynamic import whose argument is not a plain string. */
  path: string
  offset: number
  dynamic: boolean
}

export interface ExportFacts {
  hasDefault: boolean
  /** True if it exports everything of another package. */
  hasStar: boolean
  names: string[]
  /** The exported names with a capital that look like functions or classes. */
  components: string[]
}

const IMPORT_LIST_LABELS = ['name', '{', '}', ',', '*', 'as', 'default']
const END: SourceToken = { label: 'eof', text: '', offset: 0, isTopLevel: true }

export function scanTokens(tokens: readonly SourceToken[]): { imports: ImportRef[]; exports: ExportFacts } {
  const imports: ImportRef[] = []
  const exports: ExportFacts = { hasDefault: false, hasStar: false, names: [], components: [] }
  const label = (at: number) => (tokens[at] ?? END).label
  const text = (at: number) => (tokens[at] ?? END).text

  function addImportOf(stringAt: number): void {
    const token = tokens[stringAt]
    if (token?.label === 'string') imports.push({ path: stringValue(token.text), offset: token.offset, dynamic: false })
  }

  function addExport(name: string, mayBeComponent: boolean): void {
    if (name === 'default') exports.hasDefault = true
    else exports.names.push(name)
    if (mayBeComponent && /^[A-Z]/.test(name)) exports.components.push(name)
  }

  function readImport(from: number, keyword: SourceToken): void {
    if (label(from) === '(') {
      const path = label(from + 1) === 'string' ? stringValue(text(from + 1)) : ''
      imports.push({ path, offset: keyword.offset, dynamic: true })
      return
    }
    const isTypeOnly =
      text(from) === 'type' && ['{', '*', 'name'].includes(label(from + 1)) && text(from + 1) !== 'from'
    if (isTypeOnly) return
    let at = from
    while (IMPORT_LIST_LABELS.includes(label(at))) at++
    addImportOf(at)
  }

  function readExport(at: number): void {
    if (label(at) === 'default') exports.hasDefault = true
    else if (label(at) === '*') readStar(at + 1)
    else if (label(at) === '{') readExportList(at + 1)
    else readDeclaration(at)
  }

  function readStar(at: number): void {
    const isNamed = text(at) === 'as'
    if (isNamed) addExport(text(at + 1), false)
    else exports.hasStar = true
    readOrigin(isNamed ? at + 2 : at)
  }

  function readExportList(from: number): void {
    let at = from
    for (; at < tokens.length && label(at) !== '}'; at++) {
      if (label(at) !== 'name' && label(at) !== 'default') continue
      if (text(at + 1) === 'as') at += 2
      addExport(text(at), true)
    }
    readOrigin(at + 1)
  }

  function readOrigin(at: number): void {
    if (text(at) === 'from') addImportOf(at + 1)
  }

  function readDeclaration(from: number): void {
    const at = text(from) === 'async' || text(from) === 'abstract' ? from + 1 : from
    if (label(at) === 'function' || label(at) === 'class') {
      addExport(text(text(at + 1) === '*' ? at + 2 : at + 1), true)
    } else if (['const', 'let', 'var'].includes(text(at)) && label(at + 1) === 'name') {
      addExport(text(at + 1), label(at + 2) === '=' && beginsFunction(at + 3))
    }
  }

  function beginsFunction(at: number): boolean {
    return ['function', 'class', '(', 'async'].includes(text(at)) || (label(at) === 'name' && label(at + 1) === '=>')
  }

  for (const [at, token] of tokens.entries()) {
    if (token.label === 'import') readImport(at + 1, token)
    else if (token.label === 'export') readExport(at + 1)
    else if (token.label === 'name' && token.text === 'require' && label(at - 1) !== '.' && label(at + 1) === '(')
      addImportOf(at + 2)
  }
  return { imports, exports }
}

/** Finds two kinds of syntax that the transformer accepts, but the frame cannot run: it uses plain scripts. */
export function findModuleOnlySyntax(tokens: readonly SourceToken[]): { message: string; offset: number } | null {
  for (const [at, { label, text, offset, isTopLevel }] of tokens.entries()) {
    const [before, after] = [tokens[at - 1] ?? END, tokens[at + 1] ?? END]
    const isProperty = before.text === '.' || after.text === ':'
    if (label !== 'name' || isProperty) continue
    if (text === 'import' && after.text === '.') return { message: 'import.meta is not available', offset }
    if (text === 'await' && isTopLevel) return { message: 'await is only valid inside an async function', offset }
  }
  return null
}

/** Does not decode escapes, since no allowed path has any. */
const stringValue = (literal: string): string => literal.slice(1, -1)

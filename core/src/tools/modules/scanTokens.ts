// Finds the imports and exports in the tokens of a React module, and syntax that its frame cannot run.

export type NameRole = 'use' | 'declaration' | 'parameter' | 'import'

export interface SourceToken {
  /** The token's kind: "name", "string", or the keyword or punctuation mark itself. */
  label: string
  /** The token as it is written: a string keeps its quotes. */
  text: string
  offset: number
  /** True outside of all functions. */
  isTopLevel: boolean
  /** The number of the innermost scope around it. */
  scope: number
  /** The number of scopes around it. */
  depth: number
  /**
   * The role of a variable's name; undefined for other tokens. `var` counts like a parameter, except in the outermost
   * scope.
   */
  role: NameRole | undefined
  /** True if the name means a variable of its function, not the import with the same name. */
  isShadowed: boolean
}

export interface ImportedName {
  /** The name in the package. "*" means the whole package. */
  name: string
  /** The name in the source. Null if it is only exported again. */
  local: string | null
  offset: number
}

export interface ImportRef {
  /** The path of the package; empty for a dynamic import whose argument is not a plain string. */
  path: string
  offset: number
  dynamic: boolean
  names: ImportedName[]
}

export interface ExportFacts {
  hasDefault: boolean
  /** The paths of `export * from` statements. */
  stars: string[]
  names: string[]
  /** The exported names with a capital that look like functions or classes. */
  components: ExportedComponent[]
}

export interface ExportedComponent {
  name: string
  /** The import from which the component comes; absent if this source defines it. */
  origin?: { path: string; name: string } | undefined
}

const IMPORT_LIST_LABELS = ['name', '{', '}', ',', '*', 'as', 'default']
/** A value that begins with one of these is neither a component nor an element. */
const PLAIN_VALUE_LABELS = ['{', '[', 'string', 'num', '`']
const END: SourceToken = {
  label: 'eof',
  text: '',
  offset: 0,
  isTopLevel: true,
  scope: 0,
  depth: 0,
  role: undefined,
  isShadowed: false,
}

export function scanTokens(tokens: readonly SourceToken[]): { imports: ImportRef[]; exports: ExportFacts } {
  const imports: ImportRef[] = []
  const exports: ExportFacts = { hasDefault: false, stars: [], names: [], components: [] }
  const label = (at: number) => (tokens[at] ?? END).label
  const text = (at: number) => (tokens[at] ?? END).text

  function addImportOf(stringAt: number, names: ImportedName[] = []): void {
    const token = tokens[stringAt]
    if (token?.label !== 'string') return
    imports.push({ path: stringValue(token.text), offset: token.offset, dynamic: false, names })
  }

  function addExport(name: string, mayBeComponent: boolean, origin?: ExportedComponent['origin']): void {
    if (name === 'default') exports.hasDefault = true
    else exports.names.push(name)
    if (mayBeComponent && /^[A-Z]/.test(name)) exports.components.push({ name, origin })
  }

  function readImport(from: number, keyword: SourceToken): void {
    if (label(from) === '(') {
      const path = label(from + 1) === 'string' ? stringValue(text(from + 1)) : ''
      imports.push({ path, offset: keyword.offset, dynamic: true, names: [] })
      return
    }
    const isTypeOnly =
      text(from) === 'type' && ['{', '*', 'name'].includes(label(from + 1)) && text(from + 1) !== 'from'
    if (isTypeOnly) return
    const names: ImportedName[] = []
    let isInBraces = false
    let at = from
    for (; IMPORT_LIST_LABELS.includes(label(at)); at++) {
      const token = tokens[at] ?? END
      if (token.label === '{') isInBraces = true
      if (token.role !== 'import') continue
      const plainName = isInBraces ? token.text : 'default'
      const name = text(at - 1) === 'as' && label(at - 2) !== ',' ? text(at - 2) : plainName
      names.push({ name, local: token.text, offset: token.offset })
    }
    addImportOf(at, names)
  }

  function readExport(at: number): void {
    if (label(at) === 'default') exports.hasDefault = !PLAIN_VALUE_LABELS.includes(label(at + 1))
    else if (label(at) === '*') readStar(at + 1)
    else if (label(at) === '{') readExportList(at + 1)
    else readDeclaration(at)
  }

  function readStar(at: number): void {
    const isNamed = text(at) === 'as'
    const fromAt = isNamed ? at + 2 : at
    if (isNamed) addExport(text(at + 1), false)
    else exports.stars.push(stringValue(text(fromAt + 1)))
    addImportOf(fromAt + 1)
  }

  function readExportList(from: number): void {
    const listed: Array<ImportedName & { exported: string }> = []
    let at = from
    for (; at < tokens.length && label(at) !== '}'; at++) {
      if (label(at) !== 'name' && label(at) !== 'default') continue
      const { text: name, offset } = tokens[at] ?? END
      if (text(at + 1) === 'as') at += 2
      listed.push({ name, local: null, offset, exported: text(at) })
    }
    const path = text(at + 1) === 'from' ? stringValue(text(at + 2)) : null
    if (path !== null) addImportOf(at + 2, listed)
    for (const { name, exported } of listed) {
      addExport(exported, true, path === null ? originOf(name) : { path, name })
    }
  }

  /** Returns the origin of a name that was imported earlier in the source. */
  function originOf(local: string): ExportedComponent['origin'] {
    for (const { path, names } of imports) {
      const imported = names.find((name) => name.local === local)
      if (imported) return { path, name: imported.name }
    }
    return undefined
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

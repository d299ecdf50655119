// Finds names in a React module that would be undefined in its frame, and names that are declared twice: with these the
// script would not start, or would show the import instead of the module's own component.

import type { ModuleExports } from '../../wikiModuleSpec.ts'
import type { ModuleIssue } from './moduleIssues.ts'
import type { ImportRef, SourceToken } from './scanTokens.ts'

type FoundIssue = ModuleIssue & { offset: number }

/** A member that is followed by one of these signs may be missing: the code itself handles that case. */
const FALLBACK_MARKS = ['??', '||', '&&', '?', '?.']

export function findMissingNames(
  imports: readonly ImportRef[],
  tokens: readonly SourceToken[],
  moduleExports: ModuleExports,
): FoundIssue[] {
  const used = tokens.filter(({ role, isShadowed }) => role === 'use' && !isShadowed)
  const usedNames = new Set(used.map(({ text }) => text))
  const found = new Map<string, FoundIssue>()
  /** The path of each package that is imported as a whole, by its local name. */
  const wholes = new Map<string, string>()

  function note(path: string, name: string, offset: number): void {
    const key = `${path} ${name}`
    const offered = Object.keys(moduleExports[path] ?? {})
    if (!found.has(key)) found.set(key, { kind: 'no-such-export', detail: path, name, offered, offset })
  }

  for (const { path, names } of imports) {
    const offered = moduleExports[path]
    if (!offered) continue
    for (const { name, local, offset } of names) {
      if (local !== null && (name === '*' || (name === 'default' && offered.default === false))) wholes.set(local, path)
      // An import that is never used does no harm in the frame. Most often it is a type, imported like a value.
      const isLookedFor = local === null || usedNames.has(local)
      if (name !== '*' && !Object.hasOwn(offered, name) && isLookedFor) note(path, name, offset)
    }
  }

  for (const [at, { text, role, isShadowed }] of tokens.entries()) {
    const path = role === 'use' && !isShadowed ? wholes.get(text) : undefined
    const member = tokens[at + 2]
    if (path === undefined || tokens[at + 1]?.text !== '.' || !member) continue
    const hasFallback = FALLBACK_MARKS.includes(tokens[at + 3]?.text ?? '')
    const isOffered = member.text === 'default' || Object.hasOwn(moduleExports[path] ?? {}, member.text)
    if (!isOffered && !hasFallback) note(path, member.text, member.offset)
  }
  return [...found.values()]
}

/**
 * Finds undeclared components and hooks, and React itself: an import was forgotten, or imports only a type. Other
 * names may be globals of the browser. Scopes are ignored, so no name that the module declares is ever reported.
 */
export function findUndeclaredNames(imports: readonly ImportRef[], tokens: readonly SourceToken[]): FoundIssue[] {
  const declared = new Set(imports.flatMap(({ names }) => names.map(({ local }) => local)))
  for (const { role, text } of tokens) if (role === 'declaration' || role === 'parameter') declared.add(text)
  const found = new Map<string, FoundIssue>()
  for (const [at, { label, text, role, offset }] of tokens.entries()) {
    if (role !== 'use' || declared.has(text) || found.has(text)) continue
    const isComponent = label === 'jsxName' && /^[A-Z]/.test(text)
    const isHook = /^use[A-Z]/.test(text) && tokens[at + 1]?.text === '('
    if (isComponent || isHook || (text === 'React' && tokens[at - 1]?.text !== 'typeof')) {
      found.set(text, { kind: 'syntax', detail: `${text} is not defined`, offset })
    }
  }
  return [...found.values()]
}

/**
 * Finds names that are declared twice. The messages are like those of the browser. Functions, parameters and `var` may
 * have the same name.
 */
export function findRedeclaredNames(imports: readonly ImportRef[], tokens: readonly SourceToken[]): FoundIssue[] {
  const issues: FoundIssue[] = []
  const isExclusive = new Map<string, boolean>()
  const keywords: string[] = []

  function declare(name: string, scope: number, exclusive: boolean, offset: number): void {
    const key = `${scope} ${name}`
    const before = isExclusive.get(key)
    if (before || (exclusive && before === false)) {
      issues.push({ kind: 'syntax', detail: `Identifier '${name}' has already been declared`, offset })
    }
    isExclusive.set(key, exclusive || before === true)
  }

  const outermostScope = tokens.find(({ depth }) => depth === 0)?.scope ?? 0
  const origins = new Map<string, string>()
  for (const { path, names } of imports) {
    for (const { name, local, offset } of names) {
      const origin = `${path} ${name}`
      if (local === null || origins.get(local) === origin) continue
      origins.set(local, origin)
      declare(local, outermostScope, true, offset)
    }
  }
  for (const [at, { label, text, role, scope, depth, offset }] of tokens.entries()) {
    if (['const', 'let', 'var'].includes(label)) keywords[depth] = label
    if (role !== 'declaration' && role !== 'parameter') continue
    const before = tokens[at - 1]?.text ?? ''
    const isShareable =
      role === 'parameter' ||
      (before === '(' && tokens[at - 2]?.text === 'catch') ||
      ['function', '*', 'enum', 'namespace'].includes(before) ||
      (depth === 0 && before !== 'class' && keywords[depth] === 'var')
    declare(text, scope, !isShareable, offset)
  }
  return issues
}

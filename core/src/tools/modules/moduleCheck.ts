// Checks a module's source, before it is written, for what would stop it from working in its frame. So the model learns
// where to mend it, and the user never sees a broken module.

import type { UiLanguage } from '../../language.ts'
import type { ModuleFormat } from '../../wikiModuleSpec.ts'
import { checkModuleHtml, MODULE_ALLOWED_IMPORTS, MODULE_SOURCE_LIMIT, moduleByteLength } from '../../wikiModuleSpec.ts'
import { asString } from '../args.ts'
import { McpToolError } from '../toolError.ts'
import { formatModuleIssues, type ModuleIssue } from './moduleIssues.ts'
import { type ExportFacts, findModuleOnlySyntax, type ImportRef, scanTokens } from './scanTokens.ts'

/** Throws if the source has issues. `label` names the module in the error, and may be empty. */
export async function checkModuleCode(
  format: unknown,
  source: unknown,
  label: string,
  lang: UiLanguage,
): Promise<void> {
  const issues = await checkModuleSource(format === 'react' ? 'react' : 'html', asString(source))
  if (issues.length > 0) throw new McpToolError(formatModuleIssues(label, issues, lang))
}

export async function checkModuleSource(format: ModuleFormat, source: string): Promise<ModuleIssue[]> {
  const bytes = moduleByteLength(source)
  if (bytes > MODULE_SOURCE_LIMIT) return [{ kind: 'too-large', detail: String(bytes) }]
  if (format === 'react') return checkReact(source)
  const problem = checkModuleHtml(source)
  return problem ? [{ kind: problem.kind, ...placeFinder(source)(problem.offset), detail: problem.detail }] : []
}

async function checkReact(source: string): Promise<ModuleIssue[]> {
  const { findSyntaxFault, tokenize } = await import('./readTsx.ts')
  const fault = findSyntaxFault(source)
  if (fault) return [{ kind: 'syntax', ...fault.place, detail: fault.message }]

  const tokens = tokenize(source)
  const placeOf = placeFinder(source)
  const misfit = findModuleOnlySyntax(tokens)
  if (misfit) return [{ kind: 'syntax', ...placeOf(misfit.offset), detail: misfit.message }]

  const { imports, exports } = scanTokens(tokens)
  const issues = imports.flatMap((ref): ModuleIssue[] => {
    const kind = importIssue(ref)
    return kind ? [{ kind, ...placeOf(ref.offset), detail: ref.path }] : []
  })
  if (!hasComponentToShow(exports)) issues.push({ kind: 'no-export', detail: exports.components.join(', ') })
  return issues
}

function importIssue({ path, dynamic }: ImportRef): ModuleIssue['kind'] | null {
  if (dynamic) return 'dynamic-import'
  if (/^(?:[a-z][a-z\d+.-]*:|\/\/)/i.test(path)) return 'remote-import'
  if (/\.(?:css|scss|sass|less|styl)(?:\?|$)/i.test(path)) return 'css-import'
  if (/^\.{0,2}\//.test(path)) return 'relative-import'
  return MODULE_ALLOWED_IMPORTS.some((allowed) => allowed === path) ? null : 'import-not-allowed'
}

/** Follows the frame's `renderModule`. The names that a star exports are unknown here. */
function hasComponentToShow({ hasDefault, hasStar, names, components }: ExportFacts): boolean {
  return hasDefault || names.includes('Pattern') || hasStar || components.length === 1
}

/** Returns a function that finds line and column, from 1. Call it with rising offsets: it reads the source once. */
function placeFinder(source: string): (offset: number) => { line: number; column: number } {
  let line = 1
  let lineStart = 0
  return (offset) => {
    for (let end = source.indexOf('\n', lineStart); end >= 0 && end < offset; end = source.indexOf('\n', lineStart)) {
      line++
      lineStart = end + 1
    }
    return { line, column: offset - lineStart + 1 }
  }
}

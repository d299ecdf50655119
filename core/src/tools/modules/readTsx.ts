// Parses the source of a React module with the transformer that the module's frame uses, without running it. The
// transformer is large, so load this file only with `import()`.

import { transform } from 'sucrase'
// @ts-expect-error: the package keeps the types of its inner files in another folder.
import { parse as untypedParse } from 'sucrase/dist/parser/index.js'
// @ts-expect-error: likewise.
import { formatTokenType } from 'sucrase/dist/parser/tokenizer/types.js'
import type { parse as typedParse } from 'sucrase/dist/types/parser/index.js'
import { messageOf } from '../../messageOf.ts'
import { MODULE_TRANSFORM_OPTIONS } from '../../wikiModuleSpec.ts'
import type { SourceToken } from './scanTokens.ts'

const parse: typeof typedParse = untypedParse

export interface SyntaxFault {
  message: string
  /** Line and column from 1. Undefined if the source is nested too deeply to be parsed. */
  place: { line: number; column: number } | undefined
}

export function findSyntaxFault(source: string): SyntaxFault | null {
  try {
    transform(source, MODULE_TRANSFORM_OPTIONS)
    return null
  } catch (error) {
    const { loc } = error as { loc?: SyntaxFault['place'] }
    const message = messageOf(error).replace(/ \(\d+:\d+\)$/, '')
    return { message, place: loc && { line: loc.line, column: loc.column } }
  }
}

/**
 * Returns the source's tokens, without those of types, which never reach the frame. Uses the parser directly: the
 * transformer's public function for this takes fifteen times as long.
 */
export function tokenize(source: string): SourceToken[] {
  const { tokens, scopes } = parse(source, true, true, false)
  const inFunction = new Uint8Array(tokens.length)
  // The last scope is the whole source.
  for (const { isFunctionScope, startTokenIndex, endTokenIndex } of scopes.slice(0, -1)) {
    if (isFunctionScope) inFunction.fill(1, startTokenIndex, endTokenIndex)
  }
  // The parser records no scope for `async <T>() => …`, so everything after it may be inside a function.
  const unnoted = tokens.findIndex(
    ({ start, end }, at) => source.slice(start, end) === 'async' && tokens[at + 1]?.isType,
  )
  if (unnoted >= 0) inFunction.fill(1, unnoted)
  return tokens.flatMap(({ isType, type, start, end }, at) =>
    isType
      ? []
      : { label: formatTokenType(type), text: source.slice(start, end), offset: start, isTopLevel: !inFunction[at] },
  )
}

// Parses the source of a React module with the transformer that the module's frame uses, without running it. The
// transformer is large, so load this file only with `import()`.

import { transform } from 'sucrase'
// @ts-expect-error: the package keeps the types of its inner files in another folder.
import untypedShadowing from 'sucrase/dist/identifyShadowedGlobals.js'
// @ts-expect-error: likewise.
import { parse as untypedParse } from 'sucrase/dist/parser/index.js'
// @ts-expect-error: likewise.
import { formatTokenType } from 'sucrase/dist/parser/tokenizer/types.js'
import type { parse as typedParse } from 'sucrase/dist/types/parser/index.js'
import { messageOf } from '../../messageOf.ts'
import { MODULE_TRANSFORM_OPTIONS } from '../../wikiModuleSpec.ts'
import type { NameRole, SourceToken } from './scanTokens.ts'

const parse: typeof typedParse = untypedParse
type ParsedFile = ReturnType<typeof typedParse>
type ParsedToken = ParsedFile['tokens'][number]
type MarkShadowed = (
  file: { tokens: ParsedToken[]; identifierNameForToken(token: ParsedToken): string },
  scopes: ParsedFile['scopes'],
  names: ReadonlySet<string>,
) => void
/** The package has the older module format: some loaders return the function, others an object with a `default`. */
const markShadowed: MarkShadowed = untypedShadowing.default ?? untypedShadowing

/** The role of an identifier by the parser's number for it. Numbers that are missing here do not name a variable. */
const ROLES: Readonly<Record<number, NameRole>> = {
  0: 'use',
  1: 'use',
  2: 'declaration',
  3: 'parameter',
  4: 'declaration',
  5: 'declaration',
  6: 'parameter',
  7: 'declaration',
  8: 'use',
  9: 'import',
}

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
export function readTokens(source: string): SourceToken[] {
  const { tokens, scopes } = parse(source, true, true, false)
  const textOf = ({ start, end }: ParsedToken) => source.slice(start, end)
  const inFunction = new Uint8Array(tokens.length)
  // The last scope is the whole source.
  for (const { isFunctionScope, startTokenIndex, endTokenIndex } of scopes.slice(0, -1)) {
    if (isFunctionScope) inFunction.fill(1, startTokenIndex, endTokenIndex)
  }
  // The parser records no scope for `async <T>() => …`, so everything after it may be inside a function.
  const unnoted = tokens.findIndex((token, at) => textOf(token) === 'async' && tokens[at + 1]?.isType)
  if (unnoted >= 0) inFunction.fill(1, unnoted)

  /** The parser creates separate scopes for the parameters and the body of a function, and for `catch`. */
  function sharesNextScope(at: number): boolean {
    const [block, around] = [scopes[at], scopes[at + 1]]
    if (!block || !around || at + 1 === scopes.length - 1 || block.endTokenIndex !== around.endTokenIndex) return false
    const beforeAround = tokens[around.startTokenIndex - 1]
    const isBody = block.isFunctionScope || (beforeAround !== undefined && textOf(beforeAround) === 'catch')
    return isBody && source[tokens[block.startTokenIndex]?.start ?? 0] === '{'
  }

  // The parser lists a scope after those inside it. Going backwards, the inner scopes overwrite the outer one.
  const scopeOf = new Uint32Array(tokens.length)
  for (const [at, { startTokenIndex, endTokenIndex }] of scopes.entries().toArray().reverse()) {
    scopeOf.fill(sharesNextScope(at) ? at + 1 : at, startTokenIndex, endTokenIndex)
  }
  const imported = tokens.filter(({ identifierRole, isType }) => !isType && ROLES[identifierRole ?? -1] === 'import')
  markShadowed({ tokens, identifierNameForToken: textOf }, scopes, new Set(imported.map(textOf)))

  return tokens.flatMap((token, at) =>
    token.isType
      ? []
      : {
          label: formatTokenType(token.type),
          text: textOf(token),
          offset: token.start,
          isTopLevel: !inFunction[at],
          scope: scopeOf[at] ?? 0,
          depth: token.scopeDepth,
          role: ROLES[token.identifierRole ?? -1],
          isShadowed: token.shadowsGlobal,
        },
  )
}

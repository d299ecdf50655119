// The attributes of an interactive module with their limits, and the checks that the editor, the
// module's frame and the assistant's page-editing tool all apply. The checks return their result and never throw.

export const MODULE_FORMATS = ['html', 'react'] as const
export const MODULE_LAYOUTS = ['block', 'left', 'right'] as const
export type ModuleFormat = (typeof MODULE_FORMATS)[number]
export type ModuleLayout = (typeof MODULE_LAYOUTS)[number]
export type ModuleState = Record<string, unknown>
export type ModuleTexts = Record<string, string>

// The attributes of a module. This is a type, not an interface, so that it can be passed as an editor node's
// attributes.
export type ModuleAttrs = {
  version: number
  title: string
  format: ModuleFormat
  /** The source of the format "react". A module keeps both sources when its format is switched. */
  code: string
  html: string
  state: ModuleState
  texts: ModuleTexts
  layout: ModuleLayout
  /** The width in percent of the text column. */
  width: number
}

export type ModuleAttrKey = keyof ModuleAttrs
export type UncheckedModuleAttrs = { readonly [Key in ModuleAttrKey]?: unknown }

export const MODULE_ATTR_KEYS: readonly ModuleAttrKey[] = [
  'version',
  'title',
  'html',
  'format',
  'code',
  'state',
  'texts',
  'layout',
  'width',
]

/** The limit of a title in UTF-16 code units. */
export const MODULE_TITLE_MAX = 120
/** The three limits below count bytes of UTF-8. */
export const MODULE_SOURCE_LIMIT = 512 * 1024
export const MODULE_STATE_LIMIT = 64 * 1024
export const MODULE_TEXTS_LIMIT = 64 * 1024
export const MODULE_WIDTH_MIN = 25
export const MODULE_WIDTH_MAX = 100

/** The packages that a module of the format "react" may import. The module runtime provides exactly these. */
export const MODULE_ALLOWED_IMPORTS = [
  'react',
  'react-dom',
  'react-dom/client',
  'react/jsx-runtime',
  'lucide-react',
  'sonner',
  'class-variance-authority',
  'clsx',
  'tailwind-merge',
  '@/lib/utils',
  '@/lib/module-state',
  '@/components/ui/editable-text',
  '@/components/reui/timeline',
  '@/components/ui/button',
  '@/components/ui/card',
  '@/components/ui/badge',
  '@/components/ui/input',
  '@/components/ui/dialog',
  '@/components/ui/alert-dialog',
  '@/components/ui/select',
  '@/components/ui/popover',
  '@/components/ui/tooltip',
  '@/components/ui/progress',
  '@/components/ui/scroll-area',
  '@/components/ui/separator',
  '@/components/ui/collapsible',
  '@/components/ui/dropdown-menu',
  '@/components/ui/context-menu',
  '@/components/ui/sheet',
  '@/components/ui/breadcrumb',
  '@/components/ui/attachment',
  '@/components/ui/command',
  '@/components/ui/sonner',
] as const
export type ModuleImport = (typeof MODULE_ALLOWED_IMPORTS)[number]

/** The paths at which the interface serves the two scripts of a module's frame. */
export const MODULE_BRIDGE_PATH = '/assets/interactiveModuleBridge.js'
export const MODULE_RUNTIME_PATH = '/module-runtime/react.js'

/**
 * The options by which a React module's source becomes a script, in the frame's compiler and in the assistant's check.
 */
export const MODULE_TRANSFORM_OPTIONS = {
  transforms: ['typescript', 'jsx', 'imports'] as Array<'typescript' | 'jsx' | 'imports'>,
  jsxRuntime: 'automatic',
  production: true,
  // An import that is not available fails even when nothing uses it.
  keepUnusedImports: true,
} as const

export const moduleByteLength = (text: string): number => new TextEncoder().encode(text).length

const isSource = (value: unknown): boolean =>
  typeof value === 'string' && moduleByteLength(value) <= MODULE_SOURCE_LIMIT

/** The tests of the attributes, in the order in which they run. */
const ATTR_TESTS: ReadonlyArray<[ModuleAttrKey, (value: unknown) => boolean]> = [
  ['version', (value) => value === 1],
  ['format', (value) => MODULE_FORMATS.some((format) => format === value)],
  ['code', isSource],
  ['html', isSource],
  ['title', (value) => typeof value === 'string' && value.length <= MODULE_TITLE_MAX],
  ['state', isModuleJsonObject],
  ['texts', isModuleTextsObject],
  ['layout', (value) => MODULE_LAYOUTS.some((layout) => layout === value)],
  ['width', (value) => typeof value === 'number' && value >= MODULE_WIDTH_MIN && value <= MODULE_WIDTH_MAX],
]

/** Returns the first invalid attribute, or null. An absent attribute is valid. */
export const moduleAttrIssue = (attrs: UncheckedModuleAttrs): ModuleAttrKey | null =>
  ATTR_TESTS.find(([key, isValid]) => attrs[key] !== undefined && !isValid(attrs[key]))?.[0] ?? null

export const unknownModuleAttrKeys = (attrs: object): string[] =>
  Object.keys(attrs).filter((key) => !MODULE_ATTR_KEYS.some((known) => known === key))

/** Returns whether the value is an object that JSON keeps unchanged, in at most `limit` bytes. */
export function isModuleJsonObject(value: unknown, limit = MODULE_STATE_LIMIT): value is ModuleState {
  if (!isPlainObject(value)) return false
  // A small message can contain the same array a billion times, so the size is already limited while it is converted.
  let leastBytes = 0
  function admit(this: Record<string, unknown>, key: string): unknown {
    const member = this[key] // JSON.stringify hands over a date already turned into text.
    leastBytes += (typeof member === 'string' ? member.length : 1) + (Array.isArray(this) ? 0 : key.length)
    if (leastBytes > limit || !isJsonValue(member)) throw new TypeError('Not JSON, or too large')
    return member
  }
  try {
    return moduleByteLength(JSON.stringify(value, admit)) <= limit
  } catch {
    return false // Refused by `admit`, circular, or nested deeper than the stack.
  }
}

export function isModuleTextsObject(value: unknown): value is ModuleTexts {
  return isModuleJsonObject(value, MODULE_TEXTS_LIMIT) && Object.values(value).every((text) => typeof text === 'string')
}

function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && [Object.prototype, null].includes(Object.getPrototypeOf(value))
}

const isJsonValue = (value: unknown): boolean =>
  value === null ||
  typeof value === 'string' ||
  typeof value === 'boolean' ||
  Number.isFinite(value) ||
  Array.isArray(value) ||
  isPlainObject(value)

export interface ModuleHtmlProblem {
  kind: 'too-large' | 'external-script' | 'inline-handler'
  offset: number
  /** The size in bytes, or the beginning of the offending tag. */
  detail: string
}

interface TagAttribute {
  name: string
  value: string
  offset: number
}

const SCRIPT_TYPES = ['text/javascript', 'application/javascript', 'application/json']
const RAW_TEXT_TAGS = ['script', 'style', 'textarea', 'title', 'xmp', 'iframe', 'noembed', 'noframes']
const TAG_NAME_REACH = 64
const DETAIL_MAX = 120
const NAMED_REFERENCES = new Map(
  Object.entries({
    amp: '&',
    lt: '<',
    gt: '>',
    quot: '"',
    apos: "'",
    colon: ':',
    tab: '\t',
    newline: '\n',
    nbsp: '\u00a0',
  }),
)

/**
 * Finds what the frame's content policy would block silently, so that the author learns why a
 * module does nothing. This is a light scan, not a parser: safety comes from the policy.
 */
export function checkModuleHtml(html: string): ModuleHtmlProblem | null {
  const bytes = moduleByteLength(html)
  if (bytes > MODULE_SOURCE_LIMIT) return { kind: 'too-large', offset: 0, detail: String(bytes) }
  const after = (mark: string, from: number): number => {
    const found = html.indexOf(mark, from)
    return found < 0 ? html.length : found + mark.length
  }
  let position = 0
  for (let start = html.indexOf('<'); start >= 0; start = html.indexOf('<', position)) {
    const head = html.slice(start, start + TAG_NAME_REACH)
    const name = /^<([a-z][^\s/>]*)/i.exec(head)?.[1]
    if (name === undefined) {
      if (head.startsWith('<!--')) position = after('-->', start + 4)
      else position = /^<[/!?]/.test(head) ? after('>', start) : start + 1
      continue
    }
    const tag = name.toLowerCase()
    const { attributes, end } = readAttributes(html, start + 1 + name.length)
    position = after('>', end)
    const detail = html.slice(start, Math.min(position, start + DETAIL_MAX))
    if (tag === 'script' && isExternalScript(attributes)) return { kind: 'external-script', offset: start, detail }
    const handler = attributes.find(({ name, value }) => name.startsWith('on') || /^\s*javascript:/i.test(value))
    if (handler) return { kind: 'inline-handler', offset: handler.offset, detail }
    if (RAW_TEXT_TAGS.includes(tag)) position = endOfRawText(html, tag, position)
  }
  return null
}

/** Decodes numeric character references and the few named ones that can disguise an address. */
export function decodeEntities(value: string): string {
  return value.replace(
    /&(?:#(\d+)|#x([\da-f]+)|([a-z]+));?/gi,
    (written, decimal?: string, hex?: string, name?: string) => {
      if (name !== undefined) return NAMED_REFERENCES.get(name.toLowerCase()) ?? written
      return String.fromCodePoint(Math.min(Number(decimal ?? `0x${hex}`), 0x10ffff))
    },
  )
}

function readAttributes(html: string, from: number): { attributes: TagAttribute[]; end: number } {
  const attribute = /([\s/]*)([^\s/>"'=][^\s/>=]*)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]*)))?/y
  const attributes: TagAttribute[] = []
  let end = from
  attribute.lastIndex = from
  for (let match = attribute.exec(html); match; match = attribute.exec(html)) {
    const [, gap = '', name = '', doubleQuoted, singleQuoted, unquoted] = match
    const value = decodeEntities(doubleQuoted ?? singleQuoted ?? unquoted ?? '')
    attributes.push({ name: name.toLowerCase(), value, offset: match.index + gap.length })
    end = attribute.lastIndex
  }
  return { attributes, end }
}

function isExternalScript(attributes: TagAttribute[]): boolean {
  const type = attributes.find(({ name }) => name === 'type')?.value ?? ''
  return attributes.some(({ name }) => name === 'src') || (type !== '' && !SCRIPT_TYPES.includes(type))
}

function endOfRawText(html: string, tag: string, from: number): number {
  const closing = new RegExp(`</${tag}[\\s/>]`, 'gi')
  closing.lastIndex = from
  return closing.exec(html)?.index ?? html.length
}

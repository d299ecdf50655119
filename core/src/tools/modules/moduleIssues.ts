// The possible issues of a module's source, and their texts for the model.

import type { BothLanguages, UiLanguage } from '../../language.ts'
import { MODULE_ALLOWED_IMPORTS, MODULE_SOURCE_LIMIT } from '../../wikiModuleSpec.ts'
import { pick } from '../toolError.ts'

/**
 * An issue without `line` concerns the whole source or has no known place, and is then shown
 * without a position. `kind` takes its values from the keys of `ISSUE_TEXTS`, so a new kind needs
 * only a new entry there.
 */
export interface ModuleIssue {
  kind: keyof typeof ISSUE_TEXTS
  line?: number
  column?: number
  /**
   * What is wrong, depending on the kind: a number of bytes, a message, an import's path, a list of names or the text
   * of a tag.
   */
  detail: string
}

/**
 * How many issues are written out. The rest are only counted, which keeps the answer to the model
 * short.
 */
const ISSUE_MAX = 10
const LIMIT_KB = MODULE_SOURCE_LIMIT / 1024
const ALLOWED = MODULE_ALLOWED_IMPORTS.join(', ')

/**
 * Each entry turns an issue's `detail` into a sentence in both languages. `satisfies` checks the
 * entries but keeps their exact keys; a `Record<string, …>` annotation would let
 * `ModuleIssue.kind` be any string. An empty `detail` has a meaning in two entries:
 * `dynamic-import` leaves out the parentheses, and `no-export` says that there is no component
 * instead of too many.
 */
const ISSUE_TEXTS = {
  'too-large': (bytes) => ({
    zh: `源码 ${bytes} 字节，超过上限 ${LIMIT_KB}KB`,
    en: `the source is ${bytes} bytes, over the ${LIMIT_KB}KB limit`,
  }),
  syntax: (message) => ({ zh: `语法错误：${message}`, en: `syntax error: ${message}` }),
  'import-not-allowed': (path) => ({
    zh: `不能 import「${path}」：运行时只提供固定的几个包（${ALLOWED}），需要的组件写在同一段代码里`,
    en: `cannot import "${path}": the runtime only provides a fixed set of packages (${ALLOWED}); write what you need in the same code`,
  }),
  'dynamic-import': (path) => ({
    zh: `不支持动态 import()${path && `（「${path}」）`}，改成文件顶部的静态 import`,
    en: `dynamic import()${path && ` ("${path}")`} is not supported; use a static import at the top`,
  }),
  'remote-import': (path) => ({
    zh: `不能从网址 import（「${path}」）：模块运行在断网的沙箱里`,
    en: `cannot import from a URL ("${path}"): modules run in a sandbox with no network`,
  }),
  'css-import': (path) => ({
    zh: `不能 import 样式文件（「${path}」）：样式用 Tailwind 类名或组件内的 style`,
    en: `cannot import a stylesheet ("${path}"): style with Tailwind classes or inline style`,
  }),
  'relative-import': (path) => ({
    zh: `不能 import 相对路径（「${path}」）：模块只有这一段代码，辅助组件写在同一段里`,
    en: `cannot import a relative path ("${path}"): a module is a single piece of code; put helpers in it`,
  }),
  'no-export': (names) =>
    names
      ? {
          zh: `大写开头的导出不止一个（${names}），不知道显示哪个：用 export default 或 export function Pattern() 指定`,
          en: `more than one capitalized export (${names}), so it is unclear which to show: mark it with export default or export function Pattern()`,
        }
      : {
          zh: '没有可显示的组件：用 export default 或 export function Pattern() 导出要显示的组件',
          en: 'no component to show: export it with export default or export function Pattern()',
        },
  'external-script': (tag) => ({
    zh: `不支持外部脚本或 ES module（${tag}）：写成内联的普通 <script>`,
    en: `external scripts and ES modules are not supported (${tag}); use a plain inline <script>`,
  }),
  'inline-handler': (tag) => ({
    zh: `不支持内联事件属性或 javascript: 链接（${tag}）：在 <script> 里用 addEventListener`,
    en: `inline event attributes and javascript: links are not supported (${tag}); use addEventListener in a <script>`,
  }),
} satisfies Record<string, (detail: string) => BothLanguages>

/**
 * Returns the quoted title to put after the word "module", in English with a blank before it. Empty without a title.
 */
export function moduleTitleLabel(title: unknown, lang: UiLanguage): string {
  // The caller puts the label directly after the word, so the title "Tides" gives `Module "Tides"
  // failed…`, and an empty label leaves no double blank.
  return typeof title === 'string' && title ? pick(lang, { zh: `「${title}」`, en: ` "${title}"` }) : ''
}

/** `label` comes from `moduleTitleLabel`. */
export function formatModuleIssues(label: string, issues: readonly ModuleIssue[], lang: UiLanguage): string {
  // Zero or negative when everything fits, and then no line for the rest is added. With 12 issues
  // it is 2: ten are listed, followed by "- 2 more".
  const unlisted = issues.length - ISSUE_MAX
  // The first issues in the given order are the ones shown, so the caller's order decides what the
  // model sees. An empty list would still give the sentence about the failure.
  const lines: BothLanguages[] = [
    {
      zh: `模块${label}没通过编译检查，没有写入：`,
      en: `Module${label} failed the compile check and was not written:`,
    },
    ...issues.slice(0, ISSUE_MAX).map(issueLine),
    ...(unlisted > 0 ? [{ zh: `- 另有 ${unlisted} 处同类问题`, en: `- ${unlisted} more` }] : []),
    {
      zh: '改好再试；写法按「交互模块写作规范」skill 来。',
      en: 'Fix it and try again; follow the "interactive-modules" skill for how to write it.',
    },
  ]
  return lines.map((line) => pick(lang, line)).join('\n')
}

/**
 * `column` falls back to 1 if only the line is known, and is ignored if there is no line.
 */
function issueLine({ kind, line, column = 1, detail }: ModuleIssue): BothLanguages {
  const { zh, en } = ISSUE_TEXTS[kind](detail)
  if (line === undefined) return { zh: `- ${zh}`, en: `- ${en}` }
  return { zh: `- 第 ${line} 行第 ${column} 列：${zh}`, en: `- line ${line}, column ${column}: ${en}` }
}

// Checks a page's modules: new ones must be well-formed and compile, and old ones must not get lost.

import type { BothLanguages, UiLanguage } from '../../language.ts'
import {
  countModuleFenceOpens,
  findModuleFences,
  parseIndentedModuleFence,
  sourceInFence,
  sourceKey,
} from '../../wikiModuleFence.ts'
import {
  MODULE_ATTR_KEYS,
  MODULE_SOURCE_LIMIT,
  MODULE_STATE_LIMIT,
  MODULE_TEXTS_LIMIT,
  MODULE_TITLE_MAX,
  MODULE_WIDTH_MAX,
  MODULE_WIDTH_MIN,
  type ModuleAttrKey,
  moduleAttrIssue,
  type UncheckedModuleAttrs,
  unknownModuleAttrKeys,
} from '../../wikiModuleSpec.ts'
import { asString } from '../args.ts'
import { checkModuleCode } from '../modules/moduleCheck.ts'
import { placeholderIds } from '../modules/moduleFold.ts'
import { moduleTitleLabel } from '../modules/moduleIssues.ts'
import { unfoldPictures } from '../modules/pictureFold.ts'
import { joinNames, pick, toolError } from '../toolError.ts'
import type { PageCall } from './pageCall.ts'

/**
 * The opening line of a fence holds all attributes as JSON and can be long, so the error quotes at
 * most this many characters.
 */
const QUOTED_LINE_MAX = 120
/**
 * Does not round: 65536 gives "64KB", but 1536 gives "1.5KB".
 */
const inKb = (bytes: number) => `${bytes / 1024}KB`

/**
 * The record type demands a rule for every attribute key, so a key added to the specification does
 * not compile until it has a text here. Each text follows a colon in the error of
 * `checkModuleAttrs`, which is why it is a fragment without a full stop.
 */
const ATTR_RULES: Record<ModuleAttrKey, BothLanguages> = {
  version: { zh: 'version 只能是 1', en: 'version must be 1' },
  format: { zh: 'format 只能是 react 或 html', en: 'format must be react or html' },
  code: {
    zh: `源码（code）要是字符串，最多 ${inKb(MODULE_SOURCE_LIMIT)}`,
    en: `the source (code) must be a string of at most ${inKb(MODULE_SOURCE_LIMIT)}`,
  },
  html: {
    zh: `HTML 源码要是字符串，最多 ${inKb(MODULE_SOURCE_LIMIT)}`,
    en: `the HTML source must be a string of at most ${inKb(MODULE_SOURCE_LIMIT)}`,
  },
  title: {
    zh: `title 要是文字，最多 ${MODULE_TITLE_MAX} 个字`,
    en: `title must be text of at most ${MODULE_TITLE_MAX} characters`,
  },
  state: {
    zh: `state 要是 JSON 对象（不能有函数、undefined、非有限数字），序列化后最多 ${inKb(MODULE_STATE_LIMIT)}；通常不用写`,
    en: `state must be a JSON object (no functions, undefined or non-finite numbers) of at most ${inKb(MODULE_STATE_LIMIT)}; usually leave it out`,
  },
  texts: {
    zh: `texts 要是值全为字符串的 JSON 对象，最多 ${inKb(MODULE_TEXTS_LIMIT)}；通常不用写`,
    en: `texts must be a JSON object of strings, at most ${inKb(MODULE_TEXTS_LIMIT)}; usually leave it out`,
  },
  layout: { zh: 'layout 只能是 block / left / right', en: 'layout must be block / left / right' },
  width: {
    zh: `width 是宽度百分比，要是 ${MODULE_WIDTH_MIN}–${MODULE_WIDTH_MAX} 之间的数字`,
    en: `width is a percentage and must be a number from ${MODULE_WIDTH_MIN} to ${MODULE_WIDTH_MAX}`,
  },
}

/**
 * Appended to both errors about the shape of a block, so the model can correct it without another
 * call. Change it together with the syntax that the fence parser accepts.
 */
const MODULE_FORMAT_HINT = {
  zh: '模块代码块的写法：开围栏一行是 ```quillmere-module + 一个空格 + 单行 JSON 对象（version / title / format / layout / width，里面不能有反引号），下面是源码原样，最后一行是不短于开围栏的反引号。完整写法与范例见「交互模块写作规范」skill。',
  en: 'A module code block: the opening line is ```quillmere-module + one space + a single-line JSON object (version / title / format / layout / width, no backticks inside), then the source code as-is, and a closing line of at least as many backticks as the opening fence. See the "interactive-modules" skill for the full rules and examples.',
}

/** Checks every module that the model wrote into `text`, and returns their warnings. */
export async function checkNewModules(text: string, lang: UiLanguage): Promise<string[]> {
  // Parses all fences before any is checked, so a malformed block is reported ahead of a bad
  // attribute or a compile error.
  const modules = findModuleFences(text).map(({ raw }) => parseNewFence(raw, lang))
  // The count includes opening lines that `findModuleFences` does not return, such as unclosed or
  // quoted ones. With three openings and two modules found, one block would be stored as something
  // other than a working module, so the whole text is refused.
  if (countModuleFenceOpens(text) > modules.length) {
    throw toolError(lang, {
      zh: `新写的模块代码块没有闭合，或者写在了引用块里（模块只能放在正文或列表项里）。${MODULE_FORMAT_HINT.zh}`,
      en: `A new module code block is not closed, or is inside a quote (modules can only sit in the body or in list items). ${MODULE_FORMAT_HINT.en}`,
    })
  }
  // One module after the other, attributes first: the compile check uses `format` to choose the
  // source, so that value must be valid by then. The first failure ends the call, and later
  // modules are not looked at.
  for (const attrs of modules) {
    checkModuleAttrs(attrs, lang)
    await checkModuleCompiles(attrs, lang)
  }
  // Reached only if every module passed. A missing `EditableText` is no reason to refuse, so it
  // comes back as a warning for the receipt.
  return modules.flatMap((attrs) => editableTextWarnings(attrs, lang))
}

function parseNewFence(raw: string, lang: UiLanguage): UncheckedModuleAttrs {
  const parsed = parseIndentedModuleFence(raw)
  if (parsed) return parsed.attrs
  // Trimming also removes the indent of a block in a list and the carriage return of a Windows
  // line end.
  const firstLine = raw.slice(0, raw.indexOf('\n')).trim().slice(0, QUOTED_LINE_MAX)
  throw toolError(lang, {
    zh: `新写的模块代码块格式不对：「${firstLine}」。${MODULE_FORMAT_HINT.zh}`,
    en: `A new module code block is malformed: "${firstLine}". ${MODULE_FORMAT_HINT.en}`,
  })
}

/**
 * Serves both new modules and changed ones, and throws on the first problem. The label is made
 * before the title has been checked, so it must cope with a title of any type.
 */
export function checkModuleAttrs(attrs: UncheckedModuleAttrs, lang: UiLanguage): void {
  const label = moduleTitleLabel(attrs.title, lang)
  // Unknown keys come first and are all named at once. After that, `moduleAttrIssue` reports a
  // single known key, which selects the text in `ATTR_RULES`.
  const unknown = unknownModuleAttrKeys(attrs)
  if (unknown.length > 0) {
    const [keys, allowed] = [joinNames(lang, unknown), MODULE_ATTR_KEYS.join(' / ')]
    throw toolError(lang, {
      zh: `模块${label}的信息串里有认不得的字段：${keys}。只能用 ${allowed}，当前格式的源码写在代码块里、不进 JSON。`,
      en: `The info string of module${label} has unknown fields: ${keys}. Only ${allowed} are allowed, and the source for the current format goes in the code block, not the JSON.`,
    })
  }
  const field = moduleAttrIssue(attrs)
  if (!field) return
  throw toolError(lang, {
    zh: `模块${label}的 ${field} 不合法：${ATTR_RULES[field].zh}。没有写入。`,
    en: `Module${label} has an invalid ${field}: ${ATTR_RULES[field].en}. Nothing was written.`,
  })
}

/**
 * Hands over only the source of the current format; one kept for the other format is not compiled.
 * Callers run `checkModuleAttrs` first and must await the result, or a failure would not stop the
 * write.
 */
export function checkModuleCompiles(attrs: UncheckedModuleAttrs, lang: UiLanguage): Promise<void> {
  return checkModuleCode(attrs.format, attrs[sourceKey(attrs.format)], moduleTitleLabel(attrs.title, lang), lang)
}

export function editableTextWarnings({ format, code, title }: UncheckedModuleAttrs, lang: UiLanguage): string[] {
  // Only react modules are concerned, hence only `code` is searched. The word must stand alone:
  // "MyEditableText" does not count, but a mention in a code comment does.
  if (format !== 'react' || /\bEditableText\b/.test(asString(code))) return []
  const label = moduleTitleLabel(title, lang)
  return [
    pick(lang, {
      zh: `模块${label}没有用 EditableText，用户在页面上点「改文字」改不了任何字。除非用户明确说不需要，请用 edit（传 module）把给读者看的文字（标题、正文、日期、标签、展开后的说明等）都包上 EditableText，写法见「交互模块写作规范」skill。`,
      en: `Module${label} doesn't use EditableText, so the user can't edit any of its text on the page. Unless the user explicitly doesn't want that, use edit (with module) to wrap the reader-facing text (titles, body, dates, labels, expandable details, etc.) in EditableText; see the "interactive-modules" skill.`,
    }),
  ]
}

/**
 * For text that has no earlier version on the page to take a module from, so a placeholder in it
 * could not be turned back into code.
 */
export function rejectPlaceholders(text: string, action: 'create' | 'append', lang: UiLanguage): void {
  // The result is dropped: with an empty map this serves only as a check that can throw.
  unfoldPictures(text, new Map(), lang)
  // Without placeholders the joined text is empty, and that is the normal way out.
  const ids = joinNames(lang, placeholderIds(text))
  if (!ids) return
  throw toolError(lang, {
    zh: `${action} 的正文里不能有模块占位（${ids}）：占位只代表这一页已有的模块，只能在 edit / replace 里原样保留。要新建模块就写完整的 quillmere-module 代码块。`,
    en: `The body of ${action} cannot contain module placeholders (${ids}): a placeholder stands only for a module already on this page and can only be kept as-is in edit / replace. To add a new module, write a complete quillmere-module code block.`,
  })
}

/**
 * Throws if the change loses a module. Modules inside quotes count too: they have no placeholder, so the model sees
 * their code and might delete it.
 */
export function checkModulesKept(before: string, after: string, removed: number, lang: UiLanguage): void {
  // `removed` is the number of modules that the caller removes on purpose. With 3 before, 1
  // removed and 1 after, 3 - 1 - 1 = 1 is lost and the change is refused. Added modules make the
  // result negative, which is fine.
  const lost = countModuleFenceOpens(before) - removed - countModuleFenceOpens(after)
  if (lost <= 0) return
  throw toolError(lang, {
    zh: `改完之后少了 ${lost} 个自定义模块（多半在引用块里，读出来是原样代码）。模块不能这样被连带删掉：把那段模块代码原样留着再试；确实要删，先跟用户确认，再用 edit 精确删掉那一段。`,
    en: `The change drops ${lost} custom module(s) (most likely inside a quote, where they are read as raw code). Modules cannot be removed as a side effect: keep that module code as it is and try again; if it really should go, confirm with the user and then remove exactly that block with edit.`,
  })
}

/**
 * Refuses to replace code that the user has typed since a tool last read it: the model has written the new code without
 * knowing what the user typed.
 */
export function checkCodeWasRead(fence: string, id: string, title: string, { app, lang }: PageCall): void {
  // Looks the module up by its source text, not by id or position, so it is still recognised after
  // other modules were added or removed above it. Changes to attributes alone play no part.
  if (!app.unreadTypedCode.has(sourceInFence(fence))) return
  const read = `browse_topics(action="read", title="${title}", module="${id}")`
  throw toolError(lang, {
    zh: `用户改过「${title}」里模块 ${id} 的代码，你还没有读到，直接替换会丢掉用户写的内容。本次没有改任何东西。先用 ${read} 重新读一遍，在用户的这一版上改好再试。`,
    en: `The user has changed the code of module ${id} in "${title}", and you have not read that version: replacing it would lose what they wrote. Nothing was changed. Read it again with ${read}, make your change in the user's version and retry.`,
  })
}

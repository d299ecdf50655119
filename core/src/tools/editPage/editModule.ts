// Changes one module of a page, which the model names by the id in its placeholder. Only the module's own text changes.

import type { BothLanguages, UiLanguage } from '../../language.ts'
import {
  findModuleFences,
  leadingSpaces,
  parseIndentedModuleFence,
  serializeModuleFence,
  sourceKey,
} from '../../wikiModuleFence.ts'
import type { ModuleAttrs } from '../../wikiModuleSpec.ts'
import { asString, requiredArg, type ToolArgs, type ToolResult } from '../args.ts'
import { norm } from '../matchByName.ts'
import { collapseModules, moduleId, moduleListText, reindent } from '../modules/moduleFold.ts'
import { moduleTitleLabel } from '../modules/moduleIssues.ts'
import { pick, toolError } from '../toolError.ts'
import { andCommitted, changeBody } from './changeBody.ts'
import { checkCodeWasRead, checkModuleAttrs, checkModuleCompiles, editableTextWarnings } from './moduleChecks.ts'
import { flag, type PageCall, titleArg } from './pageCall.ts'
import { resolvePage } from './pageLookup.ts'

/**
 * Values stay `unknown` because they come from the page or straight from the call. They may be
 * cast to `ModuleAttrs` only after `checkModuleAttrs` has accepted them.
 */
type Attrs = Record<string, unknown>
type ModuleChanges = ReturnType<typeof readChanges>

const RESET_HINT = {
  zh: '用户改过的文字（texts）和交互状态（state）原样保留；如果这次改了 EditableText 的 id 或状态结构，旧值会对不上，考虑再调一次并传 reset_texts / reset_state。',
  en: "The user's edited text (texts) and interaction state (state) were kept; if this change renamed EditableText ids or changed the state shape, the old values may no longer fit — consider calling again with reset_texts / reset_state. ",
}

/**
 * The change runs inside the callback of `changeBody`, which calls it again on newer text if the
 * page was altered meanwhile. So the fence, its offsets and all checks must come from the `body`
 * passed in, while `changes` depends only on the arguments and is read once.
 */
export async function editModule(call: PageCall): Promise<ToolResult> {
  const { args, lang } = call
  const page = await resolvePage(titleArg(call), call, 'write')
  const rawId = requiredArg(args, 'module', lang)
  const changes = readChanges(args)
  return changeBody('edit', page, call, async ({ body, withLineEnds }) => {
    const { id, fence, current } = findModule(body, rawId, page.title, lang)
    // Only `undefined` means "not given". An empty title or an empty `{}` from a reset flag is a
    // real change and passes.
    if (Object.values(changes).every((change) => change === undefined)) {
      throw toolError(lang, {
        zh: '改模块至少要改一样：code（新源码）、module_format、module_title、layout、width、reset_state、reset_texts。',
        en: 'Changing a module needs at least one change: code (new source), module_format, module_title, layout, width, reset_state or reset_texts.',
      })
    }
    const { attrs, described } = applyChanges(current, changes)
    const hasNewSource = changes.source !== undefined
    checkModuleAttrs(attrs, lang)
    // Needed only when the source is replaced, since other changes carry the stored code over. It
    // looks at the fence just read, so a retry also notices code typed between two attempts.
    if (hasNewSource) checkCodeWasRead(fence.raw, id, page.title, call)
    // A switch of format alone also needs compiling, because it brings the source kept for the
    // other format back into use.
    if (hasNewSource || changes.format) await checkModuleCompiles(attrs, lang)

    // A module in a list item is indented. Writing it back with the indent of its old opening
    // fence, say two spaces, keeps it inside that item.
    const written = reindent(serializeModuleFence(attrs as Partial<ModuleAttrs>), ' '.repeat(leadingSpaces(fence.raw)))
    const label = moduleTitleLabel(attrs.title, lang)
    // An empty object is truthy, so the hint disappears only if both resets were asked for. With
    // one reset, the other old value may still not fit the new code.
    const hint = hasNewSource && !(changes.state && changes.texts) ? pick(lang, RESET_HINT) : ''
    const note = (isCommitted: boolean) =>
      pick(lang, {
        zh: `已改「${page.title}」里的模块 ${id}${label}（${described.map(({ zh }) => zh).join('、') || '属性没有变化'}），页面其余部分一个字没动${andCommitted(isCommitted).zh}。${hint}`,
        en: `Changed module ${id}${label} in "${page.title}" (${described.map(({ en }) => en).join('; ') || 'no attribute changed'}); the rest of the page was left untouched. ${isCommitted ? 'Committed. ' : ''}${hint}`,
      })
    // The offsets fit only this `body`. Just the new block has its line ends converted; the text
    // on both sides is copied as it is.
    return {
      body: body.slice(0, fence.start) + withLineEnds(written) + body.slice(fence.end),
      removed: 'a part',
      warnings: editableTextWarnings(attrs, lang),
      note,
    }
  })
}

function findModule(body: string, rawId: string, pageTitle: string, lang: UiLanguage) {
  const id = moduleId(rawId)
  // Ids count from 1 in page order: "m2" gives index 1, the second fence. An id such as "m0", or
  // one without a number, finds nothing and leads to the error with the list of modules.
  const fence = findModuleFences(body)[Number(id.slice(1)) - 1]
  if (!fence) {
    const list = moduleListText(collapseModules(body).modules, lang)
    throw toolError(lang, {
      zh: `「${pageTitle}」里没有模块「${rawId}」。${list}module 填占位里的 id（如 m1），先用 browse_topics(action="read", title) 读一遍这一页。`,
      en: `"${pageTitle}" has no module "${rawId}". ${list} Pass the id from the placeholder (e.g. m1) as module; read the page with browse_topics(action="read", title) first.`,
    })
  }
  const current = parseIndentedModuleFence(fence.raw)?.attrs
  if (current) return { id, fence, current }
  throw toolError(lang, {
    zh: `模块 ${id} 的代码块格式坏了，没法单独改。可以用 edit 删掉它的占位行，再写一个完整的新模块。`,
    en: `The code block of module ${id} is malformed and cannot be edited on its own. Delete its placeholder line with edit and write a complete new module instead.`,
  })
}

/** Returns the new values, undefined if not given. They are checked later, by the rules for a module's attributes. */
function readChanges(args: ToolArgs) {
  // The title is kept apart from `asString` so that a value of a wrong type reaches
  // `checkModuleAttrs` instead of being silently changed. A width of "60" becomes 60, and "wide"
  // becomes NaN, which still counts as given and is left to the same check.
  const title = args.module_title
  return {
    format: norm(asString(args.module_format)) || undefined,
    source: args.code,
    title: typeof title === 'string' ? title.trim() : title,
    layout: norm(asString(args.layout)) || undefined,
    width: asString(args.width).trim() ? Number(args.width) : args.width,
    state: flag(args.reset_state) ? {} : undefined,
    texts: flag(args.reset_texts) ? {} : undefined,
  }
}

/** Keeps the source of the other format, so that it is still there when the module is switched back. */
function applyChanges(current: Attrs, changes: ModuleChanges): { attrs: Attrs; described: BothLanguages[] } {
  const { format, source, title, layout, width, state, texts } = changes
  // A copy, because `current.format` is still compared below, and attributes that the call leaves
  // out must survive.
  const attrs = { ...current }
  const described: BothLanguages[] = []
  function set(key: string, value: unknown, description: BothLanguages): void {
    if (value === undefined) return
    attrs[key] = value
    described.push(description)
  }
  // Naming the format that the module already has is no change, so it is not described. If nothing
  // else is given, the note says that no attribute changed.
  if (format !== current.format) set('format', format, { zh: `格式改成 ${format}`, en: `format set to ${format}` })
  // Must follow the change of format, as the key depends on it. When a react module gets format
  // "html" and new code, the code goes under the key for html and the react source stays
  // untouched.
  set(sourceKey(attrs.format), source, { zh: '源码', en: 'code' })
  set('title', title, { zh: `标题改成「${title}」`, en: `title set to "${title}"` })
  set('layout', layout, { zh: `排版改成 ${layout}`, en: `layout set to ${layout}` })
  set('width', width, { zh: `宽度改成 ${width}%`, en: `width set to ${width}%` })
  set('state', state, { zh: '清空了 state', en: 'state cleared' })
  set('texts', texts, { zh: '清空了 texts', en: 'texts cleared' })
  return { attrs, described }
}

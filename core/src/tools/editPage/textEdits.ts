// The three ways to change a page's text: replace one passage, append, or rewrite the whole body. The model sees and
// moves modules as placeholder lines. Only the replacement of a passage can delete one.

import type { UiLanguage } from '../../language.ts'
import { BLOCK_ID_TAIL } from '../../wikiMarkup.ts'
import { findModuleFences } from '../../wikiModuleFence.ts'
import { asString, requiredArg, type ToolResult, unusedArgsWithValue } from '../args.ts'
import {
  ANY_PLACEHOLDER_RE,
  collapseModules,
  expandModules,
  type FoldedModules,
  placeholderIds,
} from '../modules/moduleFold.ts'
import { moduleTitleLabel } from '../modules/moduleIssues.ts'
import { checkPicturesKept, unfoldPictures } from '../modules/pictureFold.ts'
import { joinNames, pick, toolError } from '../toolError.ts'
import { andCommitted, changeBody } from './changeBody.ts'
import { expandRefs } from './citations.ts'
import { checkCodeWasRead, checkModulesKept, checkNewModules, rejectPlaceholders } from './moduleChecks.ts'
import { type PageCall, titleArg } from './pageCall.ts'
import { checkBlockIds, checkLinks, checkNoFrontmatter, fixLeadingTitle } from './pageChecks.ts'
import { resolvePage } from './pageLookup.ts'
import { appendPassageTo, beginsParagraph, replaceSpan, withHiddenIds } from './passages.ts'

/**
 * Offsets into the folded text, where modules are placeholder lines. They do not fit the stored
 * body. `end` is exclusive.
 */
interface Span {
  start: number
  end: number
}

/**
 * Finds the passage in the folded body, replaces it there, and unfolds the result before checking
 * it against the old body. The checks stand before the return, so one that throws leaves
 * `changeBody` without a new body.
 */
export async function replacePassage(call: PageCall): Promise<ToolResult> {
  const { args, world, lang } = call
  const page = await resolvePage(titleArg(call), call, 'write')
  const oldText = requiredArg(args, 'old_text', lang)
  const replacement = replacementArg(call)
  return changeBody('edit', page, call, async ({ body, withLineEnds }) => {
    // The model quotes what it has read, which has placeholders in place of modules, so the search
    // needs the same folded form.
    const folded = collapseModules(body)
    const newText = withLineEnds(await expandRefs(replacement, call, body))
    const span = findOnlyOccurrence(folded.text, oldText, page.title, lang)
    // The unfolded pictures serve this check only. The edit goes on with `newText` as it is, and
    // `expandModules` restores the folded parts later.
    const warnings = await checkNewModules(unfoldPictures(newText, folded.pictures, lang), lang)
    // The text as the page has it. It can differ from `oldText` in line ends and in block ids that
    // the model left out.
    const passage = folded.text.slice(span.start, span.end)
    // The id of a paragraph that is gone names nothing.
    const isGone = newText.trim() === '' && beginsParagraph(folded.text, span.start)
    // Takes the argument as it was sent and swaps in the stored passage, so white space quoted
    // around it survives. `replaceSpan` needs both to decide which blanks and line ends belong to
    // the edit. The function as replacement keeps a "$" in the passage literal.
    const quoted = asString(args.old_text).replace(oldText, () => passage)
    // Deleting a whole paragraph drops its id. Deleting just the end of one still goes through
    // `withHiddenIds`, which keeps the id for the text that remains.
    const replaced = replaceSpan(folded.text, span, quoted, isGone ? '' : withHiddenIds(newText, oldText, passage))
    const removed = modulesMissingFrom(replaced, folded.modules, lang)
    // New module code together with a vanished placeholder amounts to replacing that module, so
    // `checkCodeWasRead` runs for each one removed. Plain deletion of a placeholder line does not
    // need it.
    if (findModuleFences(newText).length > 0) {
      for (const { id, raw } of removed) checkCodeWasRead(raw, id, page.title, call)
    }
    const fixed = fixLeadingTitle(expandModules(replaced, folded, lang), page.title, lang)
    checkNoFrontmatter(fixed.body, lang, body)
    checkLinks(fixed.body, world.pages, lang, body)
    // Skipped for a deleted paragraph, whose id is meant to go with it.
    if (!isGone) checkBlockIds(body, fixed.body, lang)
    // The count is the number of modules that this edit may lose. Appending and rewriting pass 0.
    checkModulesKept(body, fixed.body, removed.length, lang)

    const labels = joinNames(
      lang,
      removed.map(({ label }) => label),
    )
    const note = (isCommitted: boolean) =>
      pick(lang, {
        zh: `已替换「${page.title}」里的那一段${andCommitted(isCommitted).zh}。改别处再调一次 edit，别整页重写。${labels && `删掉了 ${removed.length} 个自定义模块：${labels}。`}${fixed.note}`,
        en: `Replaced that passage in "${page.title}"${andCommitted(isCommitted).en}. To change something else, call edit again; do not rewrite the whole page. ${labels && `Deleted ${removed.length} custom module(s): ${labels}. `}${fixed.note}`,
      })
    // Looks at what stood outside the passage. If nothing but blanks is left after
    // `fixLeadingTitle`, the quote covered the whole body and the loss counts as "all".
    const others = folded.text.slice(0, span.start) + folded.text.slice(span.end)
    const rest = fixLeadingTitle(others, page.title, lang).body
    const lost = rest.trim() === '' ? 'all' : 'a part'
    // Whoever quotes the whole page knows what the user has typed there.
    if (lost === 'all') call.app.notePageRead(page.rel)
    // New text that contains the old one loses nothing: "A." replaced by "A. B." reports
    // "nothing", even if "A." was the whole page.
    return { body: fixed.body, removed: newText.includes(oldText) ? 'nothing' : lost, warnings, note }
  })
}

export async function appendPassage(call: PageCall): Promise<ToolResult> {
  const { args, world, lang } = call
  const page = await resolvePage(titleArg(call), call, 'write')
  // Unlike the other two ways, the expansion and the first checks need no old body, so they run
  // before `changeBody`.
  const newText = await expandRefs(requiredArg(args, 'new_text', lang), call)
  rejectPlaceholders(newText, 'append', lang)
  const warnings = await checkNewModules(newText, lang)
  checkLinks(newText, world.pages, lang)
  return changeBody('edit', page, call, ({ body, withLineEnds }) => {
    const kept = body.trimEnd()
    // Cuts the old text off again so that `withLineEnds` touches the addition alone. For the body
    // "Text.\n\n" and the passage "More.", `kept` is "Text." and the slice is "\n\nMore.\n".
    const added = withLineEnds(appendPassageTo(body, newText).slice(kept.length))
    const fixed = fixLeadingTitle(kept + added, page.title, lang)
    checkNoFrontmatter(fixed.body, lang, body)
    checkModulesKept(body, fixed.body, 0, lang)
    const note = (isCommitted: boolean) =>
      pick(lang, {
        zh: `已在「${page.title}」末尾追加一段${andCommitted(isCommitted).zh}。${fixed.note || '原有正文一个字没动。'}`,
        en: `Appended a passage to the end of "${page.title}"${andCommitted(isCommitted).en}. ${fixed.note || 'The existing body was left untouched.'}`,
      })
    return { body: fixed.body, removed: 'nothing', warnings, note }
  })
}

export async function rewriteBody(call: PageCall): Promise<ToolResult> {
  const { args, world, lang } = call
  const page = await resolvePage(titleArg(call), call, 'remove')
  const written = requiredArg(args, 'new_text', lang)
  return changeBody('edit', page, call, async ({ body, withLineEnds }) => {
    const newText = await expandRefs(written, call, body)
    checkNoFrontmatter(newText, lang, body)
    const folded = collapseModules(body)
    const warnings = await checkNewModules(unfoldPictures(newText, folded.pictures, lang), lang)
    // Has to look at the folded text, because `expandModules` puts the modules in place of the
    // placeholder lines that this check searches for.
    checkPlaceholdersKept(newText, folded.modules, lang)
    checkPicturesKept(newText, folded.pictures, lang)
    // The added line breaks give the body the same frame that `appendPassageTo` gives to an empty
    // one: one before the text and one after it.
    const unfolded = expandModules(withLineEnds(`\n${newText}\n`), folded, lang)
    checkLinks(unfolded, world.pages, lang, body)
    const fixed = fixLeadingTitle(unfolded, page.title, lang)
    checkBlockIds(body, fixed.body, lang)
    checkModulesKept(body, fixed.body, 0, lang)
    const note = (isCommitted: boolean) =>
      pick(lang, {
        zh: `已整页重写「${page.title}」${andCommitted(isCommitted).zh}。这一版覆盖了之前的全部正文，如果用户没要求整体重写，下次改一句就用精确替换（old_text + new_text）。${fixed.note}`,
        en: `Rewrote the whole of "${page.title}"${andCommitted(isCommitted).en}. This version replaced the entire previous body; unless the user asked for a full rewrite, use an exact replacement (old_text + new_text) to change a sentence next time. ${fixed.note}`,
      })
    return { body: fixed.body, removed: 'all', warnings, note }
  })
}

/**
 * Returns the new text, untrimmed. An empty one deletes the passage. So does a missing one, unless the call may have it
 * under another name, such as `new_string`.
 */
function replacementArg({ args, lang }: PageCall): string {
  const { new_text: text } = args
  if (typeof text === 'string') return text
  // A value such as null or a number is not taken as a wish to delete, and neither is a call with
  // a value under an argument that this edit does not use. Both go to `requiredArg`. Only a call
  // that plainly leaves the text out gets the empty string.
  const isMistake = text !== undefined || unusedArgsWithValue(args, ['title', 'kind', 'old_text']).length > 0
  return isMistake ? requiredArg(args, 'new_text', lang) : ''
}

/**
 * Refuses both no match and several, with different advice: read the page again, or quote more of
 * the surrounding text. Picking the first of several could change the wrong place.
 */
function findOnlyOccurrence(text: string, oldText: string, title: string, lang: UiLanguage): Span {
  const found = occurrences(text, oldText)
  const [first] = found
  if (first && found.length === 1) return first
  const read = `browse_topics(action="read", title="${title}")`
  if (!first) {
    throw toolError(lang, {
      zh: `old_text 在「${title}」里一次都没命中。多半是凭印象写的：先用 ${read} 把这一页读一遍，原样抄一段正文（含标点与换行）再试。`,
      en: `old_text was not found in "${title}". It was probably written from memory: read the page first with ${read}, then copy a passage verbatim (including punctuation and line breaks) and try again.`,
    })
  }
  throw toolError(lang, {
    zh: `old_text 在「${title}」里命中了 ${found.length} 次，精确替换要求唯一命中。先用 ${read} 读全文，把前后文一起抄进 old_text 让它唯一。`,
    en: `old_text matches ${found.length} times in "${title}"; an exact replacement needs exactly one match. Read the full page with ${read} and include surrounding text in old_text to make it unique.`,
  })
}

/**
 * Returns matches that do not overlap. Leaves out those that begin or end inside the text of a placeholder. The model may
 * quote a passage with other line ends than the page has, and without the block ids at the ends of lines.
 */
function occurrences(text: string, quoted: string): Span[] {
  const placeholders = [...text.matchAll(ANY_PLACEHOLDER_RE)]
  // Both comparisons are strict, so a match may start or end exactly at the edge of a placeholder.
  // Quoting the whole line is how a module gets deleted, while quoting a piece of it finds
  // nothing.
  const isInPlaceholder = (at: number) =>
    placeholders.some(({ index, 0: line }) => index < at && at < index + line.length)
  // Escapes every character that is not a word character, so "a+b" is searched as "a\+b". This
  // also puts backslashes before Chinese characters, which a pattern accepts only without the `u`
  // flag.
  const lines = quoted.split(/\r?\n/).map((line) => `${line.replace(/\W/g, '\\$&')}(?:${BLOCK_ID_TAIL.source})?`)
  const pattern = new RegExp(lines.join('\\r?\\n'), 'gm')
  const found: Span[] = []
  // `quoted` must not be empty: an empty match would leave `lastIndex` where it is and the loop
  // would not end.
  for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
    const [start, end] = [match.index, pattern.lastIndex]
    // After a rejected match the search resumes one character further on, since a valid match may
    // overlap it. After an accepted one it resumes at its end, so "aa" in "aaaa" gives 0 to 2 and
    // 2 to 4.
    if (isInPlaceholder(start) || isInPlaceholder(end)) pattern.lastIndex = start + 1
    else found.push({ start, end })
  }
  return found
}

/**
 * Compares by id, so a placeholder that moved to another place still counts as present. A module
 * without a usable title is listed by its id.
 */
function modulesMissingFrom(text: string, modules: FoldedModules, lang: UiLanguage) {
  const present = new Set(placeholderIds(text))
  return [...modules]
    .filter(([id]) => !present.has(id))
    .map(([id, { title, raw }]) => ({ id, raw, label: moduleTitleLabel(title, lang).trimStart() || id }))
}

/**
 * Used for rewriting, where a forgotten placeholder would silently drop a module. The message
 * gives the ids so that the model can put the right lines back.
 */
function checkPlaceholdersKept(text: string, modules: FoldedModules, lang: UiLanguage): void {
  const missing = modulesMissingFrom(text, modules, lang)
  if (missing.length === 0) return
  const list = joinNames(
    lang,
    missing.map(({ id, label }) => pick(lang, { zh: `${label}（${id}）`, en: `${label} (${id})` })),
  )
  throw toolError(lang, {
    zh: `新正文里少了 ${missing.length} 个自定义模块的占位：${list}。要保留就把占位行原样放回；要删除请用精确替换去掉那一行占位。`,
    en: `The new body is missing the placeholder(s) of ${missing.length} custom module(s): ${list}. To keep a module, put its placeholder line back unchanged; to delete it, remove that placeholder line with an exact replacement.`,
  })
}

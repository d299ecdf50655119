// Finds the page and the topic that a call names.

import type { UiLanguage } from '../../language.ts'
import { splitPage } from '../../wiki/headerLines.ts'
import { isDigestDate } from '../briefing/digest.ts'
import { type ChangingUse, isNamed, norm } from '../matchByName.ts'
import { collapseModules } from '../modules/moduleFold.ts'
import { wikiPageFacts } from '../pageFacts.ts'
import { type PickSpec, pickNamed } from '../pickNamed.ts'
import type { WikiPageInfo } from '../records.ts'
import { type McpToolError, pick, toolError } from '../toolError.ts'
import type { PageCall } from './pageCall.ts'
import { refuseTodoList } from './pageChecks.ts'
import { EXCERPT_READONLY, pageLabel, targetKind } from './pageKinds.ts'

/**
 * Returns the page that `ref`, a title or a path, means. Use "remove" also when the whole page is replaced, since that
 * removes its text.
 */
export async function resolvePage(ref: string, call: PageCall, use: ChangingUse): Promise<WikiPageInfo> {
  const { lang, world } = call
  // Compares titles only, so a path in `ref` does not count as a match here.
  const isMeant = ({ title }: { title: string }) => isNamed(use, ref, title)
  // A source is refused only when no page has the name. If a page and a source share a title, the
  // page is meant and the look-up goes on.
  if (!world.pages.some(isMeant) && world.books.some(({ title }) => norm(title) === norm(ref))) {
    throw toolError(lang, {
      zh: `「${ref}」是一份原文，不是页面，edit_page 改不了也删不了它。要删原文，请用户在 app 的资料列表里删。`,
      en: `"${ref}" is a source and not a page, so edit_page can neither change nor delete it. To delete a source, the user does so in the app's list of sources.`,
    })
  }
  // These two checks give a more fitting refusal than a failed look-up would. A path gets here
  // too, and whatever neither check refuses goes on to `pickNamed`.
  if (!world.pages.some(isMeant)) {
    if (isDigestDate(ref)) throw digestCreateOnly(lang)
    refuseTodoList(ref, lang)
  }
  // `targetKind` runs before the look-up, so an unknown `kind` is refused even if the title alone
  // would have been enough.
  const page = await pickNamed(ref, world.pages, {
    ...pageSpec(call, use, 'title', pick(lang, { zh: '页面', en: 'page' })),
    kind: targetKind(call.args.kind, lang),
  })
  const { title } = page
  // The snapshot also holds topics and excerpts, so they can be picked like other pages. They are
  // refused after the pick, which lets the message use the page's own title, and callers can rely
  // on getting neither type.
  if (page.type === 'question') {
    throw toolError(lang, {
      zh: `「${title}」是一个主题，主题文件没有正文（它只是个容器）：状态和改名走 manage_topics。要在这个主题下写一篇，用 action="create"、kind="总结"、topic="${title}"。`,
      en: `"${title}" is a topic; topic files have no body (a topic is only a container): status and renaming go through manage_topics. To write a page under this topic, use action="create", kind="总结", topic="${title}".`,
    })
  }
  if (page.type === 'excerpt') {
    throw toolError(lang, {
      zh: `「${title}」是摘录页，只读：${EXCERPT_READONLY.zh}`,
      en: `"${title}" is an excerpt and read-only: ${EXCERPT_READONLY.en}`,
    })
  }
  return page
}

/**
 * Only topics are candidates, so a summary or concept with the same name does not make the topic
 * ambiguous.
 */
export function resolveTopic(name: string, call: PageCall): Promise<WikiPageInfo> {
  const topics = call.world.pages.filter(({ type }) => type === 'question')
  return pickNamed(name, topics, pageSpec(call, 'write', 'topic', pick(call.lang, { zh: '主题', en: 'topic' })))
}

function pageSpec(
  { world, app, lang }: PageCall,
  use: ChangingUse,
  param: string,
  noun: string,
): PickSpec<WikiPageInfo> {
  // Reads a body when `wikiPageFacts` asks for it, not when the spec is built. Modules are
  // collapsed first, so the facts work on the text with placeholder lines.
  const readBody = async ({ rel }: WikiPageInfo) => collapseModules(splitPage(await app.readWikiPage(rel)).body).text
  return {
    use,
    noun,
    param,
    lang,
    title: ({ title }) => title,
    typeLabel: ({ type }) => pageLabel(type, lang),
    handle: ({ rel }) => rel,
    handleName: () => pick(lang, { zh: '路径', en: 'path' }),
    facts: (page) => wikiPageFacts(page, world, readBody, lang),
  }
}

/**
 * Leading dots and slashes are ignored: "digests/x", "/digests/x" and "./digests/x" match in any
 * letter case, but "wiki/digests/x" does not.
 */
export function isDigestPath(ref: string): boolean {
  return /^[./]*digests\//i.test(ref.trim())
}

/**
 * Returns the error without throwing it, so the caller has to write `throw`.
 */
export function digestCreateOnly(lang: UiLanguage): McpToolError {
  return toolError(lang, {
    zh: '速递整篇生成、整篇校验，改好后再 create 一次（action="create"、kind="速递"、body 传整篇）。',
    en: 'A briefing is generated and checked as a whole: fix it and create it again (action="create", kind="速递", body = the whole briefing).',
  })
}

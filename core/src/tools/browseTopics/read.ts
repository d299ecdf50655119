// The action `read`: finds the one source or page that the model names by title, short id or path.

import type { UiLanguage } from '../../language.ts'
import { asString, type ToolArgs, type ToolResult } from '../args.ts'
import { isDigestDate } from '../briefing/digest.ts'
import { readDigestDay } from '../checkFeeds/readDigestDay.ts'
import { isDigestKind } from '../editPage/pageKinds.ts'
import { isNamed, matchByName, norm } from '../matchByName.ts'
import { topicOwnerText, wikiPageFacts } from '../pageFacts.ts'
import { type PickSpec, pickNamed } from '../pickNamed.ts'
import type { McpBook, WikiPageInfo } from '../records.ts'
import { bookShortId } from '../shortIds.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { McpToolError, pick, toolError } from '../toolError.ts'
import { bookById } from './bookById.ts'
import { askedScope, type Browsing, startBrowsing } from './browsing.ts'
import { APP_OFF_READ, foldedPage, readBook, readModule, readPage } from './readItem.ts'
import { bookTopics, pagesOfTopic, type TopicScope, withoutUnsorted } from './topicWorld.ts'
import { IMPORTED, type Kind, kindArg, PAGE_TYPE_LABEL, PATH, SHORT_ID } from './vocabulary.ts'

/**
 * Leads one reference to exactly one answer or to an error that says what to do instead. Requests
 * that need no search are settled first: digest kinds, the old `guide` module and topics, which
 * have no body. Then `pickTarget` tries exact ids and paths before names, and the target's type
 * decides whether a book, a page or a module is read. A source and a page share the type
 * `ReadTarget` and are told apart by the field `rel`, which only pages have.
 */
const GUIDE_MOVED = {
  zh: '模块写作规范已下架，改成「交互模块写作规范」skill。read 的 module 只填占位里的模块 id（如 m1）。',
  en: 'The module writing guide has moved into the "interactive-modules" skill. In read, module only takes a placeholder id such as m1.',
}

const ONLY_SOURCES = { zh: '这一次只在原文里找了：', en: ' This time only sources were searched: ' }

type ReadTarget = McpBook | WikiPageInfo

const isPage = (target: ReadTarget): target is WikiPageInfo => 'rel' in target
const targetKind = (target: ReadTarget): Kind => (isPage(target) ? PAGE_TYPE_LABEL[target.type] : '原文')

export async function readOne(ref: string, args: ToolArgs, deps: ToolDeps, lang: UiLanguage): Promise<ToolResult> {
  // With a digest kind the reference goes straight to the digest reader, so the library is not
  // loaded at all.
  if (isDigestKind(args.kind)) return readDigestDay(ref, deps, lang)
  const kind = kindArg(args.kind, lang)
  const module = asString(args.module).trim()
  if (norm(module) === 'guide') throw toolError(lang, GUIDE_MOVED)
  const browsing = await startBrowsing(args, deps, lang)
  if (!kind && (await isDigest(ref, browsing))) return readDigestDay(ref, deps, lang)
  const { questions } = browsing.world
  // This branch always throws. The match only serves the message: it gives the topic's full title
  // if one is found, and otherwise repeats the reference as given.
  if (kind === '主题')
    throw topicHasNoBody(matchByName('read', ref, questions, ({ title }) => title).hit?.title ?? ref, lang)
  // Without readable pages a search for a page kind could find nothing, so it ends here with the
  // reason. A call for a source, or without a kind, goes on, as books can still be read.
  if (kind && kind !== '原文' && !readablePages(browsing)) throw toolError(lang, APP_OFF_READ)

  const target = await pickTarget(ref, kind, askedScope(browsing), browsing).catch((error) => {
    // The given kind may have kept a topic out of the search. If the reference equals a topic's
    // title, the model learns that topics have no body, instead of that nothing was found. Errors
    // other than McpToolError pass unchanged.
    const topic = kind && error instanceof McpToolError && questions.find(({ title }) => norm(title) === norm(ref))
    throw topic ? topicHasNoBody(topic.title, lang) : error
  })
  if (isPage(target)) {
    // Topics are themselves pages of type `question`, so a search without a kind can end at one.
    if (target.type === 'question') throw topicHasNoBody(target.title, lang)
    return module ? readModule(target, module, browsing) : readPage(target, browsing)
  }
  if (!module) return readBook(target, browsing)
  throw toolError(lang, {
    zh: `「${target.title}」是原文，原文里没有自定义模块；module 只对页面有用。`,
    en: `"${target.title}" is a source, and sources have no custom modules; module only applies to pages.`,
  })
}

/** A briefing is known by its date, unless a source or a page has that title. */
async function isDigest(ref: string, { deps, world: { books, pages = [] } }: Browsing): Promise<boolean> {
  if (!isDigestDate(ref) || [...books, ...pages].some(({ title }) => norm(title) === ref)) return false
  // If the digests cannot be listed, the reference counts as no digest and is looked up as a
  // title.
  const digests = await deps.listDigests().catch(() => [])
  return digests.some(({ date }) => date === ref)
}

/** A short id or a path is exact, so it is also found outside the named topic. */
async function pickTarget(
  ref: string,
  kind: Kind | '',
  scope: TopicScope | undefined,
  browsing: Browsing,
): Promise<ReadTarget> {
  const { lang, world } = browsing
  const pages = readablePages(browsing)
  const wantsSource = !kind || kind === '原文'
  const wantedPages = kind === '原文' ? [] : (pages ?? [])
  // The path is compared with all readable pages, not just those of the wanted kind, so an exact
  // path wins over `kind`. Short ids are tried only if a source is acceptable.
  const exact =
    (wantsSource && bookById(ref, world.books, [...world.books, ...wantedPages], lang)) ||
    pages?.find(({ rel }) => rel === ref)
  if (exact) return exact

  const books = wantsSource ? (scope ?? world).books : []
  // Here the named topic does narrow the search, for books and pages alike. The check of the kind
  // is left to `targetSpec`.
  const candidates = [...books, ...(scope ? pagesOfTopic(scope, wantedPages) : wantedPages)]
  return pickNamed(ref, candidates, targetSpec(kind, browsing)).catch((error) => {
    const namesSource = books.some(({ title }) => isNamed('read', ref, title))
    // The hint that the app is off is added only if pages could not be searched and no source
    // bears the name. If two books share the title, for example, the error asks for a choice
    // between them and must stay as it is.
    if (pages || namesSource || !(error instanceof McpToolError)) throw error
    throw new McpToolError(pick(lang, APP_OFF_READ) + pick(lang, ONLY_SOURCES) + error.message)
  })
}

function targetSpec(kind: Kind | '', browsing: Browsing): PickSpec<ReadTarget> {
  const { lang, world } = browsing
  return {
    use: 'read',
    noun: pick(lang, { zh: '原文或页面', en: 'source or page' }),
    param: 'title',
    lang,
    kind: kind ? { value: kind, matches: (target) => targetKind(target) === kind } : undefined,
    title: ({ title }) => title,
    typeLabel: targetKind,
    // These handles are what the exact lookup in `pickTarget` accepts, so a model that repeats one
    // from an error gets that very target.
    handle: (target) => (isPage(target) ? target.rel : bookShortId(target.id)),
    handleName: (target) => pick(lang, isPage(target) ? PATH : SHORT_ID),
    facts(target) {
      if (isPage(target)) {
        // The body is passed as a function, so a page is read only when `wikiPageFacts` calls it.
        return wikiPageFacts(target, world, async ({ rel }) => (await foldedPage(rel, browsing)).text, lang)
      }
      const owner = topicOwnerText(withoutUnsorted(bookTopics(target, world)), lang)
      return { owner, related: [], updatedAt: target.createdAt, timeVerb: pick(lang, IMPORTED) }
    },
  }
}

function readablePages({ deps, world }: Browsing): readonly WikiPageInfo[] | undefined {
  // Both the reader and the page list are needed. The result is undefined rather than an empty
  // list, so that callers can tell "unavailable" from "none".
  return deps.readWikiPage && world.pages
}

function topicHasNoBody(name: string, lang: UiLanguage): McpToolError {
  return toolError(lang, {
    zh: `「${name}」是一个主题，主题没有正文（它只是个容器）。改用 action="list"、topic="${name}" 看它里面有什么：哪些资料、哪些页面。`,
    en: `"${name}" is a topic, and topics have no body (a topic is only a container). Use action="list", topic="${name}" instead to see what it holds: which sources and pages.`,
  })
}

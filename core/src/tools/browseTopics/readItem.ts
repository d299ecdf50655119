// The answers of `read` for a source, a page and a module of a page. Long texts are returned in parts.

import { bookCitationText } from '../../wiki/bookLinks.ts'
import { parseIndentedModuleFence, sourceKey } from '../../wikiModuleFence.ts'
import { asString, isoTime, type ToolResult } from '../args.ts'
import { paginateText, type TextPage } from '../lists.ts'
import { collapseModules, type FoldedBody, moduleId, moduleListText } from '../modules/moduleFold.ts'
import type { McpBook, WikiPageInfo } from '../records.ts'
import { bookShortId } from '../shortIds.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { pick, toolError } from '../toolError.ts'
import { asSentence, type Browsing, joinNotes } from './browsing.ts'
import { CONVERSATION_CHARS, RAW_DEFAULT_CHARS, RAW_MAX_CHARS } from './limits.ts'
import { stripBlockIds, wikiBody } from './pageText.ts'
import { bookPlainText } from './sourceText.ts'
import { appOffNote, booksWithIds, bookTopicsText, pageBookIds, pageTopics, withoutUnsorted } from './topicWorld.ts'
import { bookTypeLabel, isTranscribing, nodeKind, PAGE_TYPE_LABEL, TRANSCRIBING, topicsText } from './vocabulary.ts'

/**
 * Builds the answers for a book, a page and a module, each as a head of facts plus one part of a
 * text. All three cut their text with `askedPiece`, so paging works alike, and each takes the
 * paging note out of the part to join it with its own notes. Pages and modules both start from
 * `foldedPage`, in which modules are replaced by placeholders; `readModule` then gets the code
 * behind one of them. What is missing is told in notes or a status, while an unreadable page or
 * module throws.
 */
const REFERENCED_MAX = 5
/** Storing a long book's text takes a few seconds, and others may be before it. */
const TEXT_WAIT_MS = 15_000

export const APP_OFF_READ = {
  zh: 'Quillmere app 未在运行，读 wiki 页面需要 app 在跑（页面在磁盘上，读取走 app 内的 wiki 服务）。请用户打开 Quillmere 后再试；资料原文不受影响，照常读得到。',
  en: "The Quillmere app is not running. Reading wiki pages needs the app (pages are on disk, read through the app's wiki service). Ask the user to open Quillmere and try again; source texts are unaffected and can still be read.",
}

const NO_RAW_TEXT = { zh: '无可读原文', en: 'No readable text' }
const BEING_READ = { zh: '正在读取正文', en: 'Text still being read' }

const NOTES = {
  transcribing: {
    zh: '这份还没有转写出文字，现在读不到正文。如实告诉用户：在「资料」里能看到转写进展，也能开始转写。不要编内容。',
    en: 'This one has no transcript yet, so its text cannot be read. Tell the user plainly that "Sources" shows how its transcription stands, and lets them start it; do not make up content.',
  },
  beingRead: {
    zh: '这份刚导入，app 还在读取它的正文。过一会儿再读一次；不要告诉用户它没有正文，也不要编内容。',
    en: 'This one was just imported, and the app is still reading its text. Read it again in a while; do not tell the user that it has no text, and do not make up content.',
  },
  noText: {
    zh: '这份还没有可读的正文：没存纯文本，也还没切好章节（EPUB 要在 app 里建好索引后才读得到），本工具读不到它的正文。如实告诉用户，不要编内容。',
    en: 'This one has no readable text yet: no plain text is stored and it has not been split into chapters (an EPUB becomes readable once the app has indexed it), so this tool cannot read its text. Tell the user plainly; do not make up content.',
  },
  toc: {
    zh: '这本书按章节存着，toc 是目录：每章从正文第几个字开始（offset）、有多少字（chars）。读某一章就把它的 offset 填进 offset 再调一次。',
    en: 'This book is stored by chapter; toc is its table of contents: where each chapter starts in the text (offset) and how long it is (chars). To read a chapter, call again with its offset.',
  },
  long: {
    zh: '这份很长，一次对话装不下：读到后面，前面读过的只剩开头几句。接着读之前，先把后面要用的内容写成笔记，放在回复里。',
    en: 'This one is too long for one conversation: while you read on, what you read before shrinks to its first lines. Before reading on, write down what you will need later, as notes in your reply.',
  },
  detailed: {
    zh: '正文里段尾的 ^xxxx 是块 id，引用某一段时原样带上它。',
    en: 'The ^xxxx at the end of a paragraph is its block id; keep it as is when citing that paragraph.',
  },
  concise: {
    zh: '精简档已去掉段尾的块 id；要引用某一段就用 format="detailed" 再读一次。改这一页用 edit_page，精确替换要原样抄上面的正文片段。',
    en: 'Concise mode strips the block ids at paragraph ends; to cite a paragraph, read again with format="detailed". To change this page use edit_page; exact replacements must copy the text above verbatim.',
  },
  noMap: {
    zh: '这一次取不到关系图，没给「谁引用了它」；要看引用关系用 action="map"。',
    en: 'The relation map was unavailable this time, so referenced_by is missing; use action="map" for references.',
  },
}

export async function readBook(book: McpBook, browsing: Browsing): Promise<ToolResult> {
  const { deps, lang, world } = browsing
  // The head is complete before any text is fetched, so the early returns below still tell which
  // source it is, even if it has no text.
  const head = {
    kind: '原文',
    title: book.title,
    book_id: bookShortId(book.id),
    link: bookCitationText(book.id),
    type: bookTypeLabel(book, lang),
    topic: bookTopicsText(book, world, lang),
    author: book.author || undefined,
    source_url: book.sourceUrl || undefined,
    data_note: world.pages ? undefined : appOffNote(lang),
  }
  // This comes before the text is looked for. Otherwise a source without a transcript would be
  // reported as having no readable text, and the model could not point the user to the
  // transcription.
  if (isTranscribing(book)) return { ...head, status: pick(lang, TRANSCRIBING), note: pick(lang, NOTES.transcribing) }
  let { text, toc } = await bookPlainText(book, deps)
  // An empty text may just not be stored yet. `isTextStored` is given 15 seconds: if it answers
  // false, the source is reported as still being read; if true, the text is fetched again, since
  // the first result is out of date. Only if that is empty too does the answer say that there is
  // no text.
  if (!text && deps.isTextStored) {
    const isStored = await deps.isTextStored(book.id, TEXT_WAIT_MS)
    if (!isStored) return { ...head, status: pick(lang, BEING_READ), note: pick(lang, NOTES.beingRead) }
    ;({ text, toc } = await bookPlainText(book, deps))
  }
  if (!text) return { ...head, status: pick(lang, NO_RAW_TEXT), note: pick(lang, NOTES.noText) }
  const { note: pagingNote, ...piece } = askedPiece(text, browsing)
  // The advice to take notes is for reading on, so the last part of a long book does not carry it,
  // and neither does a book that fits into CONVERSATION_CHARS.
  const isTooLong = piece.has_more && text.length > CONVERSATION_CHARS
  const note = joinNotes(
    lang,
    toc.length > 0 ? pick(lang, NOTES.toc) : undefined,
    isTooLong ? asSentence(lang, pagingNote) : pagingNote,
    isTooLong ? pick(lang, NOTES.long) : undefined,
  )
  return { ...head, toc: toc.length > 0 ? toc : undefined, ...piece, note: note || undefined }
}

export async function readPage(page: WikiPageInfo, browsing: Browsing): Promise<ToolResult> {
  const { deps, lang, world, isDetailed } = browsing
  const { text: body } = await foldedPage(page.rel, browsing)
  // Block ids are stripped before the text is cut, so offsets count characters of the chosen
  // format. An offset from a concise answer points to a slightly different place in the detailed
  // one if block ids come before it.
  const { note: pagingNote, ...piece } = askedPiece(isDetailed ? body : stripBlockIds(body), browsing)
  // Reported only after the page was read without error. The second argument is 0 while more text
  // follows, and undefined once this part reaches the end.
  deps.notePageRead?.(page.rel, piece.has_more ? 0 : undefined)
  const books = booksWithIds(pageBookIds(page), world).map(({ id, title }) => ({ title, book_id: bookShortId(id) }))
  // Undefined means that the relation map is unavailable, which adds the `noMap` note below. A
  // page that nothing links to gives a count of 0 instead, without that note.
  const referrers = await referencedBy(page, deps)
  return {
    kind: PAGE_TYPE_LABEL[page.type],
    title: page.title,
    path: page.rel,
    topic: topicsText(withoutUnsorted(pageTopics(page, world)), lang) || undefined,
    books: books.length > 0 ? books : undefined,
    updated_at: isoTime(page.updatedAt),
    ...piece,
    referenced_by: referrers,
    note: joinNotes(
      lang,
      pick(lang, isDetailed ? NOTES.detailed : NOTES.concise),
      referrers ? undefined : pick(lang, NOTES.noMap),
      pagingNote,
    ),
  }
}

export async function readModule(page: WikiPageInfo, asked: string, browsing: Browsing): Promise<ToolResult> {
  const { lang } = browsing
  const { modules } = await foldedPage(page.rel, browsing)
  // The map of modules is keyed by the form that `moduleId` returns, so the argument is converted
  // before the lookup. The error message repeats it as it was typed.
  const id = moduleId(asked)
  const module = modules.get(id)
  if (!module) {
    const known = moduleListText(modules, lang)
    throw toolError(lang, {
      zh: `「${page.title}」里没有模块「${asked}」。${known}module 填占位里的 id（如 m1）。`,
      en: `"${page.title}" has no module "${asked}". ${known} Pass the id from the placeholder (e.g. m1) as module.`,
    })
  }
  // A module can be found in the page although its fence does not parse. That case gets its own
  // error, because the remedy is to rewrite the module, not to pass another id.
  const attrs = parseIndentedModuleFence(module.raw)?.attrs
  if (!attrs) {
    throw toolError(lang, {
      zh: `模块 ${id} 的代码块格式坏了（信息串不是合法的单行 JSON），读不出属性。可以用 edit 删掉它的占位行后重写一个。`,
      en: `The code block of module ${id} is malformed (its info string is not valid single-line JSON), so its attributes cannot be read. You can delete its placeholder line with edit and write a new one.`,
    })
  }
  // The attribute that holds the code depends on the format, so `sourceKey` chooses it. The format
  // itself is shown below as "html" unless it is exactly "react".
  const source = asString(attrs[sourceKey(attrs.format)])
  const { text: code, note: pagingNote, ...paging } = askedPiece(source, browsing)
  // The entry is removed only when no code follows the returned part. The key is the whole source,
  // not the part, so it must be the same string that was added to the set.
  if (!paging.has_more) browsing.deps.unreadTypedCode?.delete(source)
  const editHint = pick(lang, {
    zh: `改这个模块用 edit_page(action="edit", title, module="${id}", code=…)，只传要改的字段；state 和 texts 默认保留。写法按「交互模块写作规范」skill 来。`,
    en: `To change this module use edit_page(action="edit", title, module="${id}", code=…), passing only what changes; state and texts are kept by default. Follow the "interactive-modules" skill for how to write it.`,
  })
  return {
    page: page.title,
    path: page.rel,
    module: id,
    title: attrs.title,
    format: attrs.format === 'react' ? 'react' : 'html',
    layout: attrs.layout,
    width: attrs.width,
    state: attrs.state ?? {},
    texts: attrs.texts ?? {},
    code,
    ...paging,
    note: joinNotes(lang, asSentence(lang, pagingNote), editHint),
  }
}

/** Returns the page's body with a placeholder line for each module. Throws if the page cannot be read. */
export async function foldedPage(rel: string, { deps, lang }: Pick<Browsing, 'deps' | 'lang'>): Promise<FoldedBody> {
  // Callers for whom the body is optional have to catch this, as `centerFacts` does; for
  // `readPage` and `readModule` it ends the call.
  if (!deps.readWikiPage) throw toolError(lang, APP_OFF_READ)
  // The header is cut off first, so only the body is searched for modules.
  return collapseModules(wikiBody(await deps.readWikiPage(rel)))
}

function askedPiece(text: string, { args, lang }: Browsing): TextPage {
  return paginateText(text, args, { maxChars: RAW_DEFAULT_CHARS, cap: RAW_MAX_CHARS }, lang)
}

/** Returns the page's topics and the pages that link to it, or undefined without the relation map. */
async function referencedBy(page: WikiPageInfo, deps: ToolDeps): Promise<ToolResult | undefined> {
  // A missing function and a failing one both give undefined, so that a page can be read even
  // without its references.
  const map = await deps.getRelationMap?.().catch(() => undefined)
  if (!map) return undefined
  const id = `page:${page.rel}`
  // An edge can bundle several relations, each with its own source and target, so the direction is
  // tested on the relation, not on the edge.
  const incoming = map.edges.flatMap(({ relations }) => relations.filter(({ target }) => target === id))
  const nodes = new Map(map.nodes.map((node) => [node.id, node]))
  // A node that links to the page several times counts once. The page itself and ids that are not
  // in the map are dropped.
  const referrers = [...new Set(incoming.map(({ source }) => source))]
    .filter((source) => source !== id)
    .flatMap((source) => nodes.get(source) ?? [])
  // The count covers all referrers, while the items stop at REFERENCED_MAX: 8 referrers give count
  // 8 and 5 items.
  const items = referrers.slice(0, REFERENCED_MAX).map((node) => ({ kind: nodeKind(node), title: node.title }))
  return { count: referrers.length, items }
}

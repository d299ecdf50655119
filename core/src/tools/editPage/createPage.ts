// Creates a summary, a concept or an entity under an existing topic. Everything is checked before the file is created.

import type { KnowledgeKind } from '../../wiki/pageTypes.ts'
import { asString, asStringArray, requiredArg, type ToolResult } from '../args.ts'
import type { WikiPageInfo } from '../records.ts'
import { pick, toolError } from '../toolError.ts'
import { andCommitted, changeBody, receipt } from './changeBody.ts'
import { expandRefs, resolveBook, withBookLinks } from './citations.ts'
import { checkNewModules, rejectPlaceholders } from './moduleChecks.ts'
import { type PageCall, titleArg } from './pageCall.ts'
import {
  checkLinks,
  checkNewTitle,
  checkNoFrontmatter,
  findNamesake,
  fixLeadingTitle,
  similarTitleWarnings,
} from './pageChecks.ts'
import { pageLabel, writableKind } from './pageKinds.ts'
import { resolveTopic } from './pageLookup.ts'

/** The title, the topic and the sources of the new page. */
interface Placement {
  title: string
  topicName: string
  bookIds: string[]
}

const MERGED_NOTE = {
  zh: '总结页已并入总结：这次按总结建在原文所在的主题下，正文开头链着这份原文。',
  en: "Summary pages have been merged into summaries: this was created as a summary under the source's topic, linking the source at the top of the body. ",
}

export async function createPage(call: PageCall): Promise<ToolResult> {
  const { args, world, app, lang } = call
  const askedType = writableKind(requiredArg(args, 'kind', lang), lang)
  const type = askedType === 'source' ? 'output' : askedType
  const isSummary = type === 'output'
  const body = await expandRefs(requiredArg(args, 'body', lang), call)
  checkNoFrontmatter(body, lang)
  rejectPlaceholders(body, 'create', lang)
  const warnings = await checkNewModules(body, lang)

  const { title, topicName, bookIds } = askedType === 'source' ? placementBySource(call) : placementByArgs(call)
  const topic = await resolveTopic(topicName, call)
  if (!isSummary) checkNoNamesakeOfKind(title, type, call)
  checkNewTitle(title, world.pages, lang)
  checkLinks(body, [...world.pages, { rel: '', title, type }], lang)
  if (!isSummary) warnings.push(...similarTitleWarnings(title, type, world.pages, lang))

  // A summary gets the line with its sources here. For the other kinds `createWikiPage` adds it.
  const bodyUnder = (name: string) => withBookLinks(fixLeadingTitle(body, name, lang).body, isSummary ? bookIds : [])
  const request = { kind: type, title, topic: topic.title, body: bodyUnder(title), ...(!isSummary && { bookIds }) }
  const page: WikiPageInfo = { ...(await app.createWikiPage(request)), type }

  const kind = pageLabel(type, lang)
  const note = (isCommitted: boolean) =>
    [
      askedType === 'source' ? pick(lang, MERGED_NOTE) : '',
      pick(lang, {
        zh: `已新建${kind}「${page.title}」并写进正文${andCommitted(isCommitted).zh}。页头是本地生成的，别在正文里重写一遍；后续补充用 edit。`,
        en: `Created ${kind} page "${page.title}" with the body${andCommitted(isCommitted).en}. The frontmatter is generated locally; do not rewrite it in the body. Use edit for later additions. `,
      }),
      fixLeadingTitle(body, page.title, lang).note,
    ].join('')

  // If the file name was taken, the page has another title, so a heading that was removed as a repeat is needed again.
  const repaired = bodyUnder(page.title)
  if (repaired !== request.body) {
    return changeBody('create', page, call, ({ body: stored }) => ({
      // Changes only our own text: the user may already have written in the new page.
      body: stored.replace(request.body.trim(), () => repaired.trim()),
      removed: 'nothing',
      warnings,
      note,
    }))
  }
  // The page exists, so the call succeeds even if the page cannot be read again.
  const stored = await app.readWikiPage(page.rel).catch(() => '')
  return receipt('create', page, stored, call, { warnings, note })
}

function placementByArgs(call: PageCall): Placement {
  const { args, world, lang } = call
  return {
    title: titleArg(call),
    topicName: requiredArg(args, 'topic', lang),
    bookIds: asStringArray(args.books ?? args.book).map((ref) => resolveBook(ref, world.books, lang).id),
  }
}

/**
 * Returns the placement of an older kind of summary, which belongs to one source: title and topic are those of the
 * source, unless the call gives them.
 */
function placementBySource({ args, world, lang }: PageCall): Placement {
  const book = resolveBook(requiredArg(args, 'book', lang), world.books, lang)
  const topicName =
    asString(args.topic).trim() || world.pages.find((page) => page.materialBookIds?.includes(book.id))?.title
  if (topicName) return { title: asString(args.title).trim() || book.title, topicName, bookIds: [book.id] }
  throw toolError(lang, {
    zh: `「${book.title}」还没归类，总结要挂在某个主题下：传 topic，或先用 manage_topics 的 move 把这份原文收进主题。（总结页已并入总结。）`,
    en: `"${book.title}" is not in any topic yet, and a summary must sit under a topic: pass topic, or first move this source into a topic with manage_topics move. (Summary pages have been merged into summaries.)`,
  })
}

function checkNoNamesakeOfKind(title: string, type: KnowledgeKind, { world, lang }: PageCall): void {
  const ofKind = world.pages.filter((page) => page.type === type)
  const namesake = findNamesake(title, ofKind)
  if (!namesake) return
  const kind = pageLabel(type, lang)
  throw toolError(lang, {
    zh: `已经有${kind}「${namesake.title}」了：用 action="edit" 往里补充（页尾追加传 position="end"）。不做隐式合并。`,
    en: `There is already a ${kind} page "${namesake.title}": add to it with action="edit" (position="end" to append). No implicit merging.`,
  })
}

// Before each message the model gets one hidden line that says where the user is in the application, so that "this
// page" needs no tool call. If anything goes wrong here, there is just no line.

import { setTimeout as sleep } from 'node:timers/promises'
import type { ExtensionFactory } from '@earendil-works/pi-coding-agent'
import type { BothLanguages, UiLanguage } from '@quillmere/core/language.ts'
import type { AppContext } from '@quillmere/core/tools/appContext.ts'
import type { ToolPorts } from '@quillmere/mcp/dispatch.ts'
import { clip } from './content.ts'

export type ContextSource = () => Promise<AppContext | null>

export const USER_CONTEXT_TYPE = 'velto_user_context'
const FETCH_TIMEOUT_MS = 2000
const SELECTION_MAX = 200

/**
 * A view without an entry here is shown by its raw name in both languages, as the tests expect for
 * `home`.
 */
const VIEW_LABEL: Readonly<Record<string, BothLanguages>> = {
  topic: { zh: '主题页', en: 'Topic page' },
  materials: { zh: '资料', en: 'Materials' },
  reader: { zh: '阅读器', en: 'Reader' },
  feeds: { zh: '订阅', en: 'Feeds' },
  digest: { zh: '速递', en: 'Briefing' },
  feed_item: { zh: '订阅文章', en: 'Feed article' },
  feed_manager: { zh: '管理订阅', en: 'Feed manager' },
  map: { zh: '地图', en: 'Map' },
  document: { zh: '文档', en: 'Document' },
  other: { zh: '其他页面', en: 'another page' },
}
const OPENING: BothLanguages = {
  zh: '[用户此刻在 app 里的位置，仅供参考，用户问的不一定和它有关] ',
  en: '[Where the user is in the app right now, for reference only; their question may be unrelated] ',
}
const SEPARATOR: BothLanguages = { zh: '，', en: ', ' }

/**
 * The source is asked again before each agent start, so the line reflects the place at that
 * moment. When there is no line, the handler returns undefined and adds no message.
 */
export function userContextExtension(source: ContextSource, lang: UiLanguage): ExtensionFactory {
  return (runtime) => {
    runtime.on('before_agent_start', async () => {
      const content = formatUserContext(await source(), lang)
      return content ? { message: { customType: USER_CONTEXT_TYPE, content, display: false } } : undefined
    })
  }
}

/**
 * The app is called only after it is found to be running; otherwise the context is null.
 */
export function appContextSource(ports: Pick<ToolPorts, 'isAppRunning' | 'callApp'>): ContextSource {
  async function fetchContext(): Promise<AppContext | null> {
    return (await ports.isAppRunning()) ? ((await ports.callApp('get_app_context', {})) as AppContext | null) : null
  }
  // This promise never rejects, so a failed call cannot hold up the message: an error in either
  // port call becomes null, and so does a reply slower than 2000 ms. The race does not cancel the
  // slow call, it just drops its result. With `ref: false` the leftover timer does not keep the
  // process alive.
  return () => Promise.race([fetchContext().catch(() => null), sleep(FETCH_TIMEOUT_MS, null, { ref: false })])
}

export function formatUserContext(context: AppContext | null, lang: UiLanguage): string | null {
  if (!context?.app_running) return null
  const { view, topic, page, book, feed_item: article, digest } = context
  // The tests expect a selection of only whitespace to come out empty and so add no part, and a
  // long one to end in an ellipsis after 200 characters.
  const selection = clip(context.selection ?? '', SELECTION_MAX)
  // Absent fields leave falsy entries, which `flatMap` drops, so the order here is the order in
  // the line. The view's label is left out for a feed item whose article is known, since the
  // article's own part already says so: the result is `feed article "文"`, not the label followed
  // by it.
  const parts = [
    view && !(view === 'feed_item' && article) && (VIEW_LABEL[view] ?? { zh: view, en: view }),
    topic && { zh: `主题「${topic}」`, en: `Topic "${topic}"` },
    page && { zh: `页面「${page.title}」（${page.kind}）`, en: `page "${page.title}" (${page.kind})` },
    book && { zh: `在读《${book.title}》`, en: `reading "${book.title}"` },
    article && { zh: `订阅文章「${article.title}」`, en: `feed article "${article.title}"` },
    digest && { zh: `${digest} 的速递`, en: `briefing of ${digest}` },
    selection && { zh: `选中了：「${selection}」`, en: `selected: "${selection}"` },
  ].flatMap((part) => (part ? [part[lang]] : []))
  return parts.length > 0 ? OPENING[lang] + parts.join(SEPARATOR[lang]) : null
}

// Tells a call that only the application can run from one that also works while it is closed.

import type { BothLanguages, UiLanguage } from '../language.ts'
import type { AppToolDeps, ToolDeps } from './toolDeps.ts'
import { toolError } from './toolError.ts'

const REASONS = {
  manage_topics: {
    zh: '主题文件、索引与导入链路都在 app 内',
    en: 'topic files, the index and the import pipeline all live in the app',
  },
  edit_page: {
    zh: 'wiki 页面在磁盘上，落盘、索引与 git 提交都在 app 内',
    en: 'wiki pages live on disk; writing, indexing and git commits all happen in the app',
  },
  manage_feeds: {
    zh: '发现订阅地址、拉取、内置目录与订阅设置都在 app 内',
    en: 'feed discovery, fetching, the curated directory and feed settings all live in the app',
  },
} satisfies Record<string, BothLanguages>

/** Throws outside the application. */
export function requireApp(deps: ToolDeps, tool: keyof typeof REASONS, action: string, lang: UiLanguage): AppToolDeps {
  if (isApp(deps)) return deps
  throw toolError(lang, {
    zh: `${tool} 的 ${action} 要由 Quillmere app 执行（${REASONS[tool].zh}）。请让用户打开 Quillmere app 后重试。`,
    en: `${tool} ${action} has to run in the Quillmere app (${REASONS[tool].en}). Ask the user to open the Quillmere app and try again.`,
  })
}

/** The application provides every member, and the assistant's process none of its own. */
function isApp(deps: ToolDeps): deps is AppToolDeps {
  return deps.listWikiPages !== undefined
}

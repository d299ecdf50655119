// The answer of `get_app_context`: what the user is looking at. Unknown fields are left out.

import type { UiLanguage } from '../language.ts'
import { pick } from './toolError.ts'

export const SELECTION_MAX_CHARS = 2000

export type AppView =
  'home' | 'materials' | 'reader' | 'feeds' | 'feed_item' | 'digest' | 'feed_manager' | 'topic' | 'document' | 'other'

export interface AppContext {
  app_running: boolean
  captured_at: string
  ui_language?: UiLanguage
  view?: AppView
  topic?: string
  book?: { title: string; short_id: string }
  page?: { title: string; kind: string; path: string }
  feed_item?: { title: string; short_id: string }
  /** The date of the briefing that is shown. */
  digest?: string
  /** The open tabs, except for the one in front. */
  open_tabs?: Array<{ title: string; kind: string }>
  selection?: string
  note?: string
}

/** Returns the answer while the application is closed. */
export function headlessAppContext(lang: UiLanguage, now = new Date()): AppContext {
  const note = pick(lang, {
    zh: 'app 没开，没有现场；用户说的「这个」「当前」要问清楚',
    en: 'The app is not open, so there is no current context; if the user says "this" or "the current one", ask what they mean',
  })
  return { app_running: false, captured_at: now.toISOString(), note }
}

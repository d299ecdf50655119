/*
 * Formats a table of partial contexts in both languages and compares the two lines with the
 * expected ones, where undefined stands for no line.
 */
import type { AppContext } from '@quillmere/core/tools/appContext.ts'
import { expect, test } from 'vitest'
import { formatUserContext } from './userContext.ts'

const page = { title: '光', kind: '概念', path: '光.md' }

test.each<[Partial<AppContext>, string | undefined, string | undefined]>([
  [
    { view: 'topic', topic: '光学', page },
    '主题页，主题「光学」，页面「光」（概念）',
    'Topic page, Topic "光学", page "光" (概念)',
  ],
  [{ view: 'feed_item', feed_item: { title: '文', short_id: 'f' } }, '订阅文章「文」', 'feed article "文"'],
  [{ view: 'feed_item', selection: ' \n' }, '订阅文章', 'Feed article'],
  [{ view: 'home', digest: '2025-03-05' }, 'home，2025-03-05 的速递', 'home, briefing of 2025-03-05'],
  [{ selection: 'a\n\n'.repeat(200) }, `选中了：「${'a '.repeat(100)}…」`, `selected: "${'a '.repeat(100)}…"`],
  [{}, undefined, undefined],
  [{ app_running: false, view: 'topic' }, undefined, undefined],
])("the line about the user's place is right for %j", (fields, ...expected) => {
  const context = { app_running: true, captured_at: '', ...fields }
  // The bracketed opening is cut off, so the rows hold just the parts that vary. For a null line
  // the optional call gives undefined, which is what the last two rows expect.
  const lines = (['zh', 'en'] as const).map((lang) => formatUserContext(context, lang)?.replace(/^\[.*?\] /, ''))
  expect(lines).toEqual(expected)
})

import { TOOLS } from '@quillmere/core/tools/defs/catalogue.ts'
import { beforeEach, expect, test } from 'vitest'
import { i18n } from '../i18n/index.ts'
import { toolStep } from './toolSteps.ts'

const said = (tool: string, args: Record<string, unknown>) => {
  const { label, targets, destination } = toolStep(tool, args)
  return [[label, targets.join(', ')].filter(Boolean).join(' · '), destination].filter(Boolean).join(' → ')
}

beforeEach(async () => {
  await i18n.changeLanguage('en')
})

test('every action of every tool has words of its own, in both languages', async () => {
  const calls = TOOLS.flatMap(({ name, inputSchema }) =>
    (inputSchema.properties?.action?.enum ?? ['']).map((action) => ({ name, action })),
  )
  for (const language of ['zh', 'en']) {
    await i18n.changeLanguage(language)
    const labels = calls.map(({ name, action }) => toolStep(name, { action }).label)
    expect(labels.filter((label, index) => label === '' || label === calls[index]?.action)).toEqual([])
    expect(new Set(labels).size).toBe(calls.length)
  }
})

test.each<[string, Record<string, unknown>, string]>([
  ['edit_page', { action: 'delete', titles: ['Ice', 'Mud', 'Reed'] }, 'delete 3 pages · Ice, Mud, Reed'],
  ['edit_page', { action: ' Delete ', page: 'Ice', path: 'Harmless' }, 'delete a page · Ice'],
  ['edit_page', { action: 'delete', titles: ['concepts/Ice.md', '输出/Ice.md'] }, 'delete 2 pages · Ice, Ice'],
  ['edit_page', { action: 'edit', title: 'Ice', rewrite: true, new_text: 'x' }, 'rewrite a page · Ice'],
  ['edit_page', { action: 'create', kind: '速递', date: '2026-10-16' }, 'write a briefing · 2026-10-16'],
  [
    'manage_topics',
    { action: 'move', topic: 'Sea', items: ['https://evil.example/?q=secret', 'Ice'] },
    'fetch links into a Topic · https://evil.example/?q=secret, Ice → Sea',
  ],
  ['manage_topics', { action: 'move', topic: '未归类', items: ['Ice'] }, 'take an item out of its Topic · Ice'],
  ['manage_topics', { action: 'move', fromTopic: '未归类', topic: 'Sea' }, "move a Topic's Sources · Unsorted → Sea"],
  ['manage_topics', { action: 'move', from_topic: 'Ice', topic: 'Sea', with_pages: true }, 'merge Topics · Ice → Sea'],
  ['manage_topics', { action: 'delete', topic: 'Ice', topics: ['Sea', 'Ice'] }, 'delete 2 Topics · Sea, Ice'],
  ['manage_topics', { action: 'create', new_topics: [{ name: 'Ice' }, { name: 'Sea' }] }, 'create 2 Topics · Ice, Sea'],
  [
    'manage_topics',
    { action: 'create', name: 'Sea', items: ['HTTPS://evil.example'] },
    'create a Topic and fetch links into it · HTTPS://evil.example → Sea',
  ],
  ['manage_topics', { action: 'rename', topic: 'Ice', new_name: 'Snow' }, 'rename a Topic · Ice → Snow'],
  ['manage_feeds', { action: 'follow', targets: ['https://a.example', 'B'] }, 'follow 2 feeds · https://a.example, B'],
  ['manage_feeds', { action: 'unfollow', all: true }, 'unfollow feeds · all'],
  ['manage_feeds', { action: 'mark', status: 'deleted', items: ['3f9a'] }, 'delete feed articles · 3f9a'],
  [
    'manage_feeds',
    { action: 'mark', status: 'seen', category: '未分类' },
    'mark feed articles as seen · Uncategorized',
  ],
  [
    'manage_feeds',
    { action: 'update', categories: ['AI', 'Old'], delete_category: true },
    'delete feed categories · AI, Old',
  ],
  ['manage_feeds', { action: 'update', feeds: ['A'], category: 'AI' }, 'change feed settings · A → AI'],
  ['manage_feeds', { action: 'update', category: 'AI', new_name: 'KI' }, 'change a feed category · AI → KI'],
  ['browse_topics', { action: 'search', query: 'ice', topic: 'Sea' }, 'search Topics · ice, Sea'],
  ['grep', { pattern: 'key', path: 'Lakes' }, 'search · key, Lakes'],
  ['read', { path: 'C:\\data\\agent\\attachments\\1f\\Report.PDF.txt' }, 'read a file · Report.PDF'],
  ['read', { path: '/data/agent/attachments/1f/notes.txt' }, 'read a file · notes.txt'],
  ['manage_topics', { action: 'archive', topics: ['Ice', 'Sea'] }, 'archive · Ice, Sea'],
  ['edit_page', { action: 'constructor', title: 'Ice' }, 'constructor · Ice'],
  ['send_mail', { to: 'a@b.example' }, 'send_mail · a@b.example'],
  ['read', {}, 'read a file'],
])('a call of %s with %j reads "%s"', (tool, args, text) => {
  expect(said(tool, args)).toBe(text)
})

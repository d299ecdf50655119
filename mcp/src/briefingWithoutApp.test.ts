// Writes briefings while the application is closed, on a real database and folder.

import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Row } from '@quillmere/core/db/connection.ts'
import { newestDatabase } from '@quillmere/core/db/testing/databaseAt.ts'
import { createNodeToolDeps } from '@quillmere/core/node/toolDeps.ts'
import { expect, onTestFinished, test } from 'vitest'
import { execute } from './dispatch.ts'

/**
 * A date and time without an offset is read as local time. `utc` gives the same instant in ISO
 * form, so expected values don't depend on the machine's time zone.
 */
const at = (time: string) => new Date(`2025-06-${time}`).getTime()
const utc = (time: string) => new Date(at(time)).toISOString()

/**
 * Builds a temporary wiki folder and a database that points to it, and returns helpers that send
 * calls through `execute` as a client's call would go.
 */
async function closedApplication() {
  const root = mkdtempSync(join(tmpdir(), 'quillmere-briefing-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const write = (rel: string, text: string) => writeFileSync(join(root, rel), text)
  for (const folder of ['questions', '输出']) mkdirSync(join(root, folder))
  // The two pages are targets for links: the first test mentions both in lower case and expects
  // their exact titles in the written file.
  write('questions/Lakes.md', '---\nkind: question\n---\n')
  write('输出/Why ice floats.md', '---\ntopic: "[[Lakes]]"\n---\nIt is lighter.\n')

  const database = await newestDatabase()
  await database.insert('settings', [
    { key: 'ui_language', value: 'en' },
    { key: 'wiki_root', value: root },
  ])
  await database.insert('feed_folders', [{ id: 'science', name: 'Science', sort_order: 0, created_at: 1 }])
  await database.insert('feeds', [
    { id: 'f', title: 'Notes', url: 'http://127.0.0.1:9', folder_id: 'science', created_at: 1 },
  ])
  const ports = {
    deps: createNodeToolDeps(database.connection),
    // This answer makes `execute` run the call in this process. A call that went to the
    // application all the same would reject with "closed" and fail the test.
    isAppRunning: async () => false,
    callApp: () => Promise.reject(new Error('closed')),
  }
  const call = (tool: string, args: Row) => execute(tool, args, ports) as Promise<Row>
  return {
    write,
    file: (date: string) => readFileSync(join(root, `digests/${date}.md`), 'utf8'),
    check: (args: Row) => call('check_feeds', args),
    create: (args: Row) => call('edit_page', { action: 'create', kind: '速递', ...args }),
    // The row id has a suffix that the guid lacks, so `aaaa1111` is stored as `aaaa1111-1`.
    // Citations are expected in the file with this full row id.
    arrive: (id: string, time: string) =>
      database.insert('feed_items', [
        {
          id: `${id}-1`,
          guid: id,
          feed_id: 'f',
          title: id,
          summary: 'In short',
          link: 'http://127.0.0.1:9/a',
          fetched_at: at(time),
        },
      ]),
  }
}

test('new items are listed and read, the briefing is written, and the next one continues from there', async () => {
  const { check, create, file, arrive } = await closedApplication()
  // The 30 seconds matter: periods are shown to the minute, yet the window must reach 09:10:59.999
  // to include this item.
  await arrive('aaaa1111', '10T09:10:30')
  const day = await check({ action: 'read', digest: '2025-06-10' })
  expect(day).toMatchObject({
    exists: false,
    material: { period: '2025-06-09 09:10..2025-06-10 09:10', item_count: 1 },
    previous: expect.stringContaining('first briefing'),
    data_note: expect.stringContaining('app is not running'),
  })
  // The period goes back exactly as `read` returned it, which shows that `list` accepts that form.
  const [{ item }] = (await check({ action: 'list', period: day.material.period })).items
  expect(await check({ action: 'read', item, mark_seen: false })).toMatchObject({
    text: 'In short',
    content_note: expect.stringContaining('The app is not running'),
  })

  // One body holds a link in the wrong case, a heading in the wrong case, a quoted page title and
  // a shortened citation with a label. The `$&` must survive unchanged, although it has a special
  // meaning in the replacement text of `String.replace`.
  const body = `On [[lakes]], $& [[feed:${item}]].\n\n## science\n\nThis differs from "why ice floats" [[feed:AAAA|x]].`
  // The item is cited twice in the body but listed once in `cited_items`.
  expect(await create({ date: '2025-06-10', body, generator: 'builtin' })).toEqual({
    date: '2025-06-10',
    path: 'digests/2025-06-10.md',
    overwritten: false,
    cited_items: [item],
    window_items: 1,
    window_start: utc('09T09:10'),
    window_end: utc('10T09:10:59.999'),
    note: 'Written. Open Feeds › Daily digest in Quillmere to see it.',
  })
  // The first six lines are skipped, so the comparison starts at the generator in the front
  // matter.
  expect(file('2025-06-10').split('\n').slice(6)).toEqual([
    ...['generator: builtin', 'edited_by_user: false', '---', 'On [[Lakes]], $& [[feed:aaaa1111-1]].', ''],
    ...['## Science', '', 'This differs from "[[Why ice floats]]" [[feed:aaaa1111-1]].', ''],
  ])

  expect(await check({ action: 'read', digest: '2025-06-11' })).toMatchObject({
    material: { item_count: 0 },
    previous: { date: '2025-06-10', sections: [{ heading: 'Science' }] },
    note: expect.stringMatching(/^There is no briefing for 2025-06-11 yet\. .+ could not be fetched/),
  })
  // The window starts one millisecond after the previous one ended, so no item is counted twice or
  // lost between them. With nothing new, the end stays at 09:10:59.999, just before the start at
  // 09:11.
  expect(await create({ date: '2025-06-11', body: 'No new updates today' })).toMatchObject({
    window_start: utc('10T09:11'),
    window_end: utc('10T09:10:59.999'),
  })
  expect(await check({ action: 'read', digest: 'Latest' })).toMatchObject({
    body: 'No new updates today',
    past_digests: [{ date: '2025-06-11' }, { date: '2025-06-10' }],
  })
})

test('a refused briefing changes nothing; a rewrite includes later items and stays marked as edited', async () => {
  const { check, create, file, write, arrive } = await closedApplication()
  const date = '2025-06-10'
  await arrive('aaaa1111', '10T09:10')
  await create({ date: '2025-06-09', body: '今天没有新的动态' })
  const first = await create({ date, body: 'Ice [[feed:aaaa]].' })
  // Setting the flag by hand stands for an edit by the user. The text is kept to compare the file
  // with it after the refusals.
  const edited = file(date).replace('edited_by_user: false', 'edited_by_user: true')
  write(`digests/${date}.md`, edited)
  expect((await check({ action: 'read', digest: date })).note).toContain('The user edited')

  await expect(create({ date, body: ' ' })).rejects.toThrow('Missing the body parameter')
  // The item `bbbb1111` arrives only further down, so the same body is refused here and accepted
  // later.
  await expect(create({ date, body: 'Reeds [[feed:bbbb]].' })).rejects.toThrow('matches no item')
  // Comparing the whole file shows that both refusals came before anything was written.
  expect(file(date)).toBe(edited)

  await arrive('bbbb1111', '10T15:00')
  // The rewrite keeps the first start and moves the end to the minute of the later item. Both
  // items count in the window, though the new body cites only one.
  expect(await create({ date, body: 'Reeds [[feed:bbbb]].' })).toMatchObject({
    window_start: first.window_start,
    window_end: utc('10T15:00:59.999'),
    window_items: 2,
    overwritten: true,
    edited_by_user: true,
    note: expect.stringMatching(/^Replaced.*annotations/),
  })
  // The call doesn't pass the flag, so `true` must have been carried over from the file that was
  // replaced.
  expect(file(date)).toContain('generator: claude-scheduled\nedited_by_user: true\n---\nReeds')
})

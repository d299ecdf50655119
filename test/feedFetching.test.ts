// The running application fetches its feeds by itself, and a bad one fails alone.

import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { newestDatabase } from '@quillmere/core/db/testing/databaseAt.ts'
import { expect, onTestFinished, test } from 'vitest'
import { openFeedSite, rssText } from '../app/renderer/feeds/testing/feedSite.ts'
import { seedFeeds } from '../app/renderer/feeds/testing/testFeeds.ts'
import { startApplication } from './application.ts'

/** HTML whose names hide the properties of a form and a document, which only a real browser allows. */
const SHADOWING =
  '<form><input name=parentNode><input name=removeAttribute></form><embed name=querySelectorAll><embed name=body>'

test('a start stores the items of due feeds although others are silent, broken or hostile', async () => {
  const site = await openFeedSite()
  onTestFinished(() => site.close())
  // This feed gives no answer at all. The query below leaves it out, and the others must not wait
  // for it.
  site.answers['/silent'] = null
  site.answers['/broken'] = [200, 'text/xml', '<rss><channel><title>Cut</title><item><tit']
  site.publish('/hostile', { title: 'Hostile', entries: [{ title: 'Form', content: `${SHADOWING}<p>Harmless</p>` }] })
  site.publish('/lakes', {
    title: 'Lakes',
    entries: [{ title: 'Ice', content: '<p>Thin</p><script>alert(1)</script>' }],
  })
  // The feed is long enough to be parsed in a worker.
  const padding = ' '.repeat(2_000_000)
  site.answers['/long'] = [
    200,
    'text/xml',
    padding + rssText({ title: 'Long', entries: [{ title: 'a', content: 'Last' }] }),
  ]
  // Nothing but spaces: as long as the feed above, but without a feed in it.
  site.answers['/noise'] = padding

  const home = mkdtempSync(join(tmpdir(), 'quillmere-test-'))
  mkdirSync(join(home, 'data'))
  // The database is filled and closed before the start, so the application finds the feeds there
  // and fetches them unasked.
  const database = await newestDatabase(join(home, 'data', 'tarnel-qox.db'))
  // A last fetch at time 1 is so long ago that each feed is due.
  await seedFeeds(database, {
    feeds: [
      ...['silent', 'broken', 'hostile', 'long', 'noise'].map((id) => ({
        id,
        url: `${site.origin}/${id}`,
        lastFetchedAt: 1,
      })),
      { id: 'route', url: 'rsshub://lakes', lastFetchedAt: 1 },
    ],
  })
  database.connection.close()
  const app = await startApplication({ home, env: { QUILLMERE_RSSHUB_URL: site.origin } })
  onTestFinished(() => app.stop())

  // The left join also keeps feeds without items, so a failed one appears with its error and null
  // as content.
  const outcomes = () =>
    app.page.evaluate(() =>
      window.velto.db.select(
        `SELECT feeds.id, last_error AS error, content_html AS content FROM feeds LEFT JOIN feed_items ON feed_id = feeds.id
         WHERE feeds.id <> 'silent' ORDER BY feeds.id`,
      ),
    )
  // Asked again until all five rows fit, as the feeds finish in no fixed order. The form and the
  // script are gone from the stored HTML, and the text beside them remains.
  await expect.poll(outcomes, { timeout: 30_000 }).toEqual([
    { id: 'broken', error: 'This address leads to no feed', content: null },
    { id: 'hostile', error: null, content: '<p>Harmless</p>' },
    { id: 'long', error: null, content: '<p>Last</p>' },
    { id: 'noise', error: 'This address leads to no feed', content: null },
    { id: 'route', error: null, content: '<p>Thin</p>' },
  ])
})

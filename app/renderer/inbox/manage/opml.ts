// Lists of feeds as other readers exchange them. Load it with `import()`: it carries the parser.

import { generateOpml, type Opml, ParseError, parseOpml } from 'feedsmith'
import type { Feed, FeedFolder, FeedImportEntry } from '../../feeds/feed.ts'
import { resolveFeedUrl } from '../../feeds/rsshub.ts'
import { effectiveFolderId } from '../../feeds/scope.ts'
import { webAddress } from '../../feeds/services/feed/feedRequest.ts'

/** The title of an exported file is the same whatever the interface's language. */
const OPML_TITLE = 'Velto订阅源'

/** The generator refuses a document without outlines. */
const EMPTY_OPML = `<?xml version="1.0" encoding="utf-8"?>
<opml version="2.0">
  <head>
    <title>${OPML_TITLE}</title>
  </head>
  <body/>
</opml>
`

type Outline = Opml.Outline<string>

/**
 * Leaves out the feeds with an address that can never be fetched. Throws the parser's message when the text is not
 * OPML.
 */
export function parseOpmlFeeds(text: string): FeedImportEntry[] {
  try {
    return entriesOf(parseOpml(text).body?.outlines).filter(({ url }) => webAddress(resolveFeedUrl(url)))
  } catch (error) {
    // The parser refuses a valid document without feeds as if it were another format.
    if (error instanceof ParseError && /<opml[\s/>]/i.test(text)) return []
    throw error
  }
}

/** Folders don't nest: a feed's folder is the outermost group that has a name. */
function entriesOf(outlines: readonly Outline[] = [], folder?: string): FeedImportEntry[] {
  return outlines.flatMap((outline) => {
    const { xmlUrl, htmlUrl: siteUrl } = outline
    // Some readers export "feed://a.org/rss" or "feed:https://a.org/rss".
    const url = xmlUrl?.replace(/^feed:(?:\/\/)?(?=https?:)/i, '').replace(/^feed:/i, 'http:')
    if (!url) return entriesOf(outline.outlines, folder || outlineLabel(outline))
    const entry = { title: outlineLabel(outline) || url, url, ...(siteUrl && { siteUrl }), ...(folder && { folder }) }
    return [entry, ...entriesOf(outline.outlines, folder)]
  })
}

function outlineLabel({ text, title }: Outline): string {
  return text || title || ''
}

export function buildOpml(feeds: readonly Feed[], folders: readonly FeedFolder[], now = new Date()): string {
  if (feeds.length === 0) return EMPTY_OPML
  const filed = Map.groupBy(feeds, (feed) => effectiveFolderId(feed, folders))
  const outlinesIn = (folderId: string | null) => filed.get(folderId)?.map(feedToOpmlOutline) ?? []
  const groups = folders
    .filter(({ id }) => filed.has(id))
    .map(({ id, name }) => ({ text: name, outlines: outlinesIn(id) }))
  return generateOpml({
    head: { title: OPML_TITLE, dateCreated: now },
    body: { outlines: [...groups, ...outlinesIn(null)] },
  })
}

function feedToOpmlOutline({ title, url, siteUrl }: Feed): Opml.Outline<Date> {
  return { text: title, type: 'rss', xmlUrl: url, ...(siteUrl && { htmlUrl: siteUrl }) }
}

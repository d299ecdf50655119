// For tests: topic pages in a real folder, and what they list.

import { readPageMeta } from '../format/frontmatter.ts'
import { topicFileContent } from '../topics/topicFiles.ts'
import type { TestWiki } from './testWiki.ts'

/** Returns the files of native topics that list these sources. The keys are the topics' titles. */
export function topicFilesOf(topics: Record<string, string[]>): Record<string, string> {
  return Object.fromEntries(
    Object.entries(topics).map(([title, ids]) => [`questions/${title}.tiptap.json`, topicFileContent('未解答', ids)]),
  )
}

/** Returns the sources that each topic on the disk lists, by its title. */
export function sourcesByTopic(wiki: TestWiki): Record<string, string[]> {
  return Object.fromEntries(
    wiki.files().flatMap((file) => {
      const title = /^questions\/(.*)\.(?:tiptap\.json|md)$/.exec(file)?.[1]
      return title ? [[title, readPageMeta(wiki.read(file)).bookIds]] : []
    }),
  )
}

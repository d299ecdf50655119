// For tests and benchmarks: a believable wiki of any size, the same every time. It imports nothing, so the tests of
// the real window can use it too.
//
//   const { files, books } = sampleWiki(1000)
//   await resetWiki(files, books)                     under jsdom
//   await startWithWiki({ files, rows: { books } })   in the real window
//   sampleIndex(sampleWiki(1000))                     an index without a folder, from testIndex.ts

export type SampleBook = { id: string; title: string; file_path: string; created_at: number }

export interface SamplePage {
  rel: string
  title: string
  /** The text as reading `rel` gives it. */
  text: string
}

export interface SampleWiki {
  /** The content of each file, by its path inside the folder. */
  files: Record<string, string>
  /** The rows of the table `books`. */
  books: SampleBook[]
  topics: SamplePage[]
  /** All other pages. */
  pages: SamplePage[]
}

const WORDS = {
  en: {
    subjects: 'lakes,tides,glaciers,moss,bridges,ink,comets,salt,bees,clocks,deltas,looms,maps,tea,bells,fog',
    topics: 'How % change,The history of %,What we owe to %,Measuring %',
    books: 'A short history of %,Notes on %,Essays on %,Understanding %: a field guide,% and society,On %',
    summaries: 'What I know of %,Open questions on %,Three views of %',
    concepts: 'Cycle of %,Theory of %,Decay of %',
    entities: 'Museum of %,Institute for %',
    excerpts: 'Excerpts: %',
    prose: 'Most of what is said about % goes back to a few careful observers.',
  },
  zh: {
    subjects: '湖泊,潮汐,冰川,苔藓,桥梁,墨,彗星,盐,蜜蜂,钟表,三角洲,织机,地图,茶,古钟,雾',
    topics: '%是怎样变化的,%的历史,%留给我们什么,如何测量%',
    books: '%简史,%札记,关于%的随笔,读懂%：一本野外手册,%与社会,论%',
    summaries: '我对%的理解,%的未解之处,看%的三种角度',
    concepts: '%周期,%理论,%的衰变',
    entities: '%博物馆,%研究所',
    excerpts: '摘录：%',
    prose: '关于%的说法，大多可以追溯到少数几位细心的观察者。',
  },
}

/** The kinds of every 10 pages. */
const KINDS = 'summaries concepts excerpts summaries concepts entities summaries concepts excerpts entities'.split(' ')
const FOLDERS = { summaries: '输出', concepts: 'concepts', entities: 'entities', excerpts: 'excerpts' }
const STATUSES = ['部分回答', '未解答', '已回答']

/**
 * Makes a wiki whose map has `nodes` nodes (31 at least): of every 31, one is a topic, 10 are pages and 20 are sources;
 * and about two edges a node. Topics differ in size, links mostly stay inside one, and some summaries belong to none.
 */
export function sampleWiki(nodes: number, language: 'zh' | 'en' = 'en'): SampleWiki {
  const words = WORDS[language]
  const random = randomFrom(nodes)
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item
  const titleOf = uniqueTitles(language)

  const subjects = words.subjects.split(',')
  const topics = Array.from({ length: Math.round(nodes / 31) }, (_, at) => {
    const subject = subjects[at % subjects.length] ?? ''
    const title = titleOf(pick(words.topics.split(',')), subject)
    return { title, subject, bookIds: [] as string[], pageTitles: [] as string[] }
  })
  const someTopic = () => pick(topics.slice(0, Math.ceil(topics.length * (0.4 + 0.6 * Math.min(1, 2 * random())))))

  const pageCount = Math.round((nodes * 10) / 31)
  const books = Array.from({ length: nodes - topics.length - pageCount }, (_, at) => {
    const [id, topic] = [`book-${at}`, topics[at] ?? someTopic()]
    topic.bookIds.push(id)
    return { id, title: titleOf(pick(words.books.split(',')), topic.subject), file_path: `/${id}`, created_at: at + 1 }
  })

  const planned = Array.from({ length: pageCount }, (_, at) => {
    const [kind, topic] = [KINDS[at % KINDS.length] as keyof typeof FOLDERS, someTopic()]
    const title = titleOf(pick(words[kind].split(',')), topic.subject)
    const isFiled = at % 20 !== 6
    if (isFiled) topic.pageTitles.push(title)
    return { kind, topic, title, isFiled }
  })

  const pages = planned.map(({ kind, topic, title, isFiled }, at): SamplePage => {
    const linked = () => (random() < 0.08 ? someTopic() : topic)
    const links = [
      ...Array.from({ length: 2 }, () => `book:${pick(linked().bookIds)}`),
      ...Array.from({ length: 2 }, () => pick(linked().pageTitles) ?? topic.title),
    ]
    const isUnsorted = !isFiled && at % 40 === 6
    const shown = isUnsorted || kind === 'excerpts' ? [] : links
    const body = [words.prose.replace('%', topic.subject), ...shown.map((target) => `[[${target}]]`)].join('\n\n')
    const tie = kind === 'excerpts' ? `book_id: ${pick(topic.bookIds)}\n` : isFiled ? `topic: ${topic.title}\n` : ''
    return { rel: `${FOLDERS[kind]}/${title}.md`, title, text: `---\ncreated_at: 2026-01-01\n${tie}---\n\n${body}\n` }
  })

  const topicPages = topics.map(({ title, bookIds }, at) => {
    const head = `---\nstatus: ${STATUSES[at % 3]}\nbook_ids:\n${bookIds.map((id) => `  - ${id}\n`).join('')}---\n`
    const doc = { type: 'doc', content: [{ type: 'paragraph' }] }
    const text = JSON.stringify({ format: 'quillmere-topic', version: 1, head, doc, noResearchNote: true }, null, 2)
    return { rel: `questions/${title}.md`, title, text }
  })
  const files = Object.fromEntries([
    ...topicPages.map(({ rel, text }) => [rel.replace(/\.md$/, '.tiptap.json'), text]),
    ...pages.map(({ rel, text }) => [rel, text]),
  ])
  return { files, books, topics: topicPages, pages }
}

/** Returns a function that makes titles. One that has been given before gets a number. */
function uniqueTitles(language: 'zh' | 'en'): (pattern: string, subject: string) => string {
  const counts = new Map<string, number>()
  return (pattern, subject) => {
    // Titles are file names.
    const plain = pattern.replace('%', subject).replace(':', ',')
    const title = plain.charAt(0).toUpperCase() + plain.slice(1)
    const count = (counts.get(title) ?? 0) + 1
    counts.set(title, count)
    return count === 1 ? title : `${title}${language === 'en' ? ' ' : ''}${count}`
  }
}

function randomFrom(seed: number): () => number {
  let state = seed * 7919
  return () => {
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
}

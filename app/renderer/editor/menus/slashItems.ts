// The items of the slash menu, and the search in them: in Chinese, in English and by pinyin initials.

import { EMPTY_MATH_BLOCK } from '@quillmere/core/wiki/math.ts'
import type { ChainedCommands, Editor } from '@tiptap/core'
import {
  Blocks,
  Code,
  Heading2,
  Heading3,
  Image,
  Link,
  List,
  ListOrdered,
  ListTodo,
  type LucideIcon,
  Minus,
  Quote,
  Sigma,
  Table,
  TextQuote,
  Type,
} from 'lucide-react'
import { i18n } from '../../i18n/index.ts'
import type editorTexts from '../../i18n/texts/editor.ts'
import type { EditorKind } from '../editorProps.ts'
import { requestMathEdit } from '../nodes/MathView.tsx'
import { openImageUrlPrompt } from './ImageUrlPrompt.tsx'
import { LINK_TRIGGER } from './wikiLinkSuggestion.ts'

/**
 * Ids and groups are typed by the keys of the text resource, so an item whose id has no entry
 * there fails the type check.
 */
type SlashTexts = (typeof editorTexts)['slash']

/**
 * What an item does is split in two: steps join the chain that removes the typed "/" and query,
 * and afterwards is for things that are no edit of the document, such as opening a prompt.
 */
interface SlashItem {
  id: keyof SlashTexts['items']
  group: keyof SlashTexts['groups']
  icon: LucideIcon
  /**
   * Further search terms besides the titles: Chinese words, English words and pinyin initials such
   * as "zw" for 正文. A query is compared with each term separately, so it never matches across two
   * of them.
   */
  keywords: readonly string[]
  /** The kinds of page for which the item is offered; all of them when absent. */
  kinds?: readonly EditorKind[]
  /** True when the item is also offered in a table, whose cells hold only lines of text in the page's file. */
  worksInTable?: true
  /** Adds its steps to the chain that deletes what was typed, so that one undo takes back both. */
  steps?(chain: ChainedCommands): void
  /** Runs once that chain has run. */
  afterwards?(host: { editor: Editor; onCite(): void }): void
}

/**
 * The group changes from a text key to the translated label, which is why it is omitted and
 * declared again. As a plain string it also meets what SuggestionList asks of its items.
 */
export interface LocalizedSlashItem extends Omit<SlashItem, 'group'> {
  title: string
  description: string
  /** The label of the item's group. */
  group: string
}

/**
 * The order here is the order in the menu among equally good matches. Items of a group stand
 * together, so with an empty query each group label appears once.
 */
export const SLASH_ITEMS: readonly SlashItem[] = [
  {
    id: 'paragraph',
    group: 'text',
    icon: Type,
    keywords: ['正文', '段落', 'text', 'zw', 'dl', 'paragraph', 'plain'],
    worksInTable: true,
    steps: (chain) => chain.setParagraph(),
  },
  {
    id: 'heading2',
    group: 'text',
    icon: Heading2,
    keywords: ['h2', '标题2', 'bt2', '标题', 'bt', 'heading', 'heading 2'],
    steps: (chain) => chain.setHeading({ level: 2 }),
  },
  {
    id: 'heading3',
    group: 'text',
    icon: Heading3,
    keywords: ['h3', '标题3', 'bt3', 'heading 3'],
    steps: (chain) => chain.setHeading({ level: 3 }),
  },
  {
    id: 'blockquote',
    group: 'text',
    icon: TextQuote,
    keywords: ['引述', 'quote', 'blockquote', 'ys'],
    steps: (chain) => chain.toggleBlockquote(),
  },
  {
    id: 'horizontalRule',
    group: 'text',
    icon: Minus,
    keywords: ['分割线', '分隔线', 'hr', 'divider', 'fgx', 'separator', 'line'],
    steps: (chain) => chain.setHorizontalRule(),
  },
  {
    id: 'bulletList',
    group: 'list',
    icon: List,
    keywords: ['无序', '列表', 'bullet', 'wx', 'lb', 'list', 'unordered'],
    steps: (chain) => chain.toggleBulletList(),
  },
  {
    id: 'orderedList',
    group: 'list',
    icon: ListOrdered,
    keywords: ['有序', '编号', 'number', 'yx', 'numbered', 'ordered'],
    steps: (chain) => chain.toggleOrderedList(),
  },
  {
    id: 'taskList',
    group: 'list',
    icon: ListTodo,
    keywords: ['待办', '任务', 'todo', 'task', 'db', 'checklist', 'checkbox'],
    steps: (chain) => chain.toggleTaskList(),
  },
  {
    id: 'codeBlock',
    group: 'block',
    icon: Code,
    keywords: ['代码', 'code', 'dm', 'codeblock', 'snippet'],
    steps: (chain) => chain.toggleCodeBlock(),
  },
  {
    id: 'table',
    group: 'block',
    icon: Table,
    keywords: ['表格', 'table', 'bg', 'grid'],
    steps: (chain) => chain.insertTable({ rows: 3, cols: 3, withHeaderRow: true }),
  },
  {
    id: 'image',
    group: 'block',
    icon: Image,
    keywords: ['图片', 'image', 'img', 'tp', 'picture', 'photo'],
    worksInTable: true,
    // Opens after the chain has run, when the typed "/" and query are already gone from the
    // document.
    afterwards: ({ editor }) => openImageUrlPrompt(editor),
  },
  {
    id: 'mathBlock',
    group: 'block',
    icon: Sigma,
    keywords: ['公式', 'math', 'latex', 'gs', 'equation', 'formula'],
    steps(chain) {
      // Asked for before the chain is dispatched, so that the request already stands when the new
      // formula reaches the page. Menus.test.ts expects its text area to have the focus right
      // after Enter.
      requestMathEdit()
      chain.insertContent({ type: 'mathBlock', attrs: { raw: EMPTY_MATH_BLOCK } })
    },
  },
  {
    id: 'interactiveModule',
    group: 'block',
    icon: Blocks,
    keywords: [
      '自定义',
      '交互',
      '模块',
      'react',
      'jsx',
      'embed',
      'widget',
      'jh',
      'mk',
      'module',
      'interactive',
      'custom',
    ],
    // The paragraph after the module gives the user a line to go on writing in.
    steps: (chain) =>
      chain.insertContent([{ type: 'interactiveModule', attrs: { format: 'react' } }, { type: 'paragraph' }]),
  },
  {
    id: 'cite',
    group: 'relation',
    icon: Quote,
    keywords: ['引用', '引用段落', '出处', '摘录', 'cite', 'quote', 'yy', 'cc', 'reference', 'citation'],
    worksInTable: true,
    // The choice of a source is left to the host of the editor; nothing is inserted by this item
    // itself.
    afterwards: ({ onCite }) => onCite(),
  },
  {
    id: 'wikiLink',
    group: 'relation',
    icon: Link,
    keywords: ['链接', '页面', 'link', 'page', 'lj', 'wiki', 'wikilink'],
    worksInTable: true,
    // Inserts the trigger as if it had been typed, and the link suggestions take over from there.
    // It is given as a text node because insertContent would parse a bare string as HTML.
    steps: (chain) => chain.insertContent({ type: 'text', text: LINK_TRIGGER }),
  },
]

/** Returns the items that match. Those with a term that starts with the query come first. */
export function filterSlashItems(
  query: string,
  kind: EditorKind,
  { inOrderedList = false, inTable = false } = {},
): LocalizedSlashItem[] {
  // An empty query stays an empty string, with which every term starts, so the whole offer is
  // returned in its own order.
  const wanted = query.trim().toLowerCase()
  // The place of the caret narrows the offer before the search. Of the fifteen items, fourteen
  // remain in a numbered list, where the interactive module is left out, and four in a table:
  // paragraph, image, cite and wikiLink.
  const offered = SLASH_ITEMS.filter(
    ({ id, kinds, worksInTable }) =>
      (!kinds || kinds.includes(kind)) && !(inOrderedList && id === 'interactiveModule') && (worksInTable || !inTable),
  )
  // Grouping keeps the order of SLASH_ITEMS within each part. A part without items is missing from
  // the result, hence the empty defaults; the unmatched items are simply not read.
  const { starting = [], containing = [] } = Object.groupBy(offered, (item) => {
    const terms = searchTermsOf(item)
    // Tested over all terms first, so that one good term is enough: "or" puts orderedList in front
    // through "ordered", although bulletList with "unordered" comes earlier in the array.
    if (terms.some((term) => term.startsWith(wanted))) return 'starting'
    return terms.some((term) => term.includes(wanted)) ? 'containing' : 'unmatched'
  })
  // Texts are looked up on each call, so a change of language shows at the next search. Matches
  // that start with the query may part a group: "or" gives list, text, list, block, and
  // SuggestionList then prints the list label twice.
  return [...starting, ...containing].map((item) => ({
    ...item,
    title: i18n.t(`editor:slash.items.${item.id}.title`),
    description: i18n.t(`editor:slash.items.${item.id}.description`),
    group: i18n.t(`editor:slash.groups.${item.group}`),
  }))
}

function searchTermsOf({ id, keywords }: SlashItem): string[] {
  // Both titles count whatever the language of the interface, so an English user can still type a
  // Chinese name and the other way round.
  const titles = ['zh', 'en'].map((lng) => i18n.t(`editor:slash.items.${id}.title`, { lng }))
  // Lowercased like the query, since startsWith and includes tell cases apart.
  return [...titles, ...keywords].map((term) => term.toLowerCase())
}

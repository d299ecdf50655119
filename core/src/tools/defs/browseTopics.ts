// The description of `browse_topics` for the model. The limits in it are the tool's own constants.

import {
  DEFAULT_HOPS,
  LIST_LIMIT,
  MAX_HOPS,
  RAW_DEFAULT_CHARS,
  RAW_MAX_CHARS,
  SEARCH_LIMIT,
  SOURCE_LIST_FULL,
  TOPIC_LIST_FULL,
} from '../browseTopics/limits.ts'
import { KIND_NAMES_EN, KINDS } from '../browseTopics/vocabulary.ts'
import { actionArg, number, oneOf, type ToolArgument, type ToolDefinition, text } from './definition.ts'

/**
 * Both languages follow the same numbered outline, so a change to one belongs at the same place in
 * the other. The limits are filled in from constants, but the counts in words are not: "one of
 * four" has to agree with the list given to `actionArg`, and the six kinds with KINDS. The English
 * text keeps the Chinese values for `kind` and `status` because the model must pass them
 * literally, and `status` accepts no others. Backticks inside the text are escaped, as a bare one
 * would end the template string.
 */
const summary = {
  zh: `看主题里的内容：主题的属性、读一份原文或一张页面、一个节点在地图上的关系、在主题里搜索。只读，不改任何东西。新建、修改页面用 \`edit_page\`；新建、修改、删除主题用 \`manage_topics\`；订阅里的内容用 \`check_feeds\`；用户此刻在 app 里开着什么用 \`get_app_context\`。

1. 一个主题里有资料（原文）和页面
   1. 原文：网页、EPUB、PDF、视频等格式。一份原文只属于一个主题，别的主题只能引用它；不在任何主题里的原文是「未归类」。
   2. 页面：总结、概念页、实体页、摘录。
   3. \`kind\` 有六个值：\`主题\`、\`原文\`、\`总结\`、\`概念\`、\`实体\`、\`摘录\`。
2. \`action\` 必传，四选一
   1. \`list\`：有哪些。传什么决定列什么。
      1. 什么都不传：全部主题，按研究状态（研究中、待研究、阶段完成）分组，每个带介绍、原文数、页面数和最近更新时间。传 \`status\` 只列一种状态。主题超过 ${TOPIC_LIST_FULL} 个时只给分组概览（\`mode: "summary"\`，每组只有主题名），再传 \`status\` 看一组的详情，或传 \`topic\` 看一个主题。
      2. 传 \`topic\`：这个主题的详情，包括研究状态、介绍、更新时间，以及它的原文、总结、概念、实体和摘录。再加 \`kind\` 就只列这个主题里的这一类，带标题。原文超过 ${SOURCE_LIST_FULL} 份时精简为标题、短 ID 和类型（\`sources_mode: "compact"\`）；超过 ${LIST_LIMIT} 份时只给前 ${LIST_LIMIT} 份和总数，其余的用 \`kind\` 为 \`原文\` 配 \`topic\` 和 \`offset\` 翻页，或用 \`search\` 找。
      3. \`topic\` 传 \`未归类\`：还没放进任何主题的原文，带名字。
      4. 只传 \`kind\`：全库的这一类，每条带所属主题。超过 ${LIST_LIMIT} 条时不平铺，给按主题的分组概览（\`mode: "summary"\`，每组是数量和最新几篇的标题）；要展开一组，照 \`expand\` 里的调用传 \`topic\`。
      5. 按 \`kind\` 列清单时一页 ${LIST_LIMIT} 条；还有剩余时结果带 \`next_offset\`，原样填进 \`offset\` 接着看。
   2. \`search\`：在哪里、有没有。必传 \`query\`。
      1. 按关键词搜：原文只搜正文，不搜标题，要按标题找原文用 \`read\`；主题和页面连标题一起搜。\`topic\` 限定在一个主题里，\`kind\` 限定为所有主题里的某一类。
      2. 每条命中给类型、标题、所属主题、短 ID 或路径，以及命中次数。最多返回 ${SEARCH_LIMIT} 条；超过时另给全部命中的分布 \`by_topic\` 和 \`by_kind\`，从中挑一个 \`topic\` 或 \`kind\` 缩小范围再搜。
      3. 原文的片段带字符位置；要接着读，把它填进 \`read\` 的 \`offset\`，直接跳到那一段。
   3. \`read\`：某一篇具体写了什么。必传 \`title\`。
      1. 各类内容（包括原文）都按标题找：传了 \`topic\` 就在这个主题里找，否则在全库找。只匹配到一篇就直接读，结果里的 \`kind\` 和 \`topic\` 说明它是哪一类、在哪个主题。
      2. 读原文返回标题、所属主题、格式和正文，由你来归纳；没有读完全文时，要告诉用户读的是哪一部分。
      3. 读页面返回标题、类型、所属主题和正文，末尾给出谁引用了它。
      4. 每日速递以日期为名，\`title\` 传 "2026-10-16" 这样的日期就能读。
      5. 正文里的交互模块显示为一行占位 \`[quillmere-module m1: 标题 (react, code omitted)]\`；\`module\` 传 \`m1\` 可以读到这个模块的完整源码和属性。粘贴进页面的图片，地址显示为占位 \`quillmere-picture:p1\`。
   4. \`map\`：和什么有关联。必传 \`title\`。
      1. 取以 \`title\` 为中心的关系图：\`hops\` 默认 ${DEFAULT_HOPS}，只看直接关系；最多 ${MAX_HOPS}，连关系的关系一起看。
      2. 返回周围的节点（带类型和短 ID）和按种类分组的连线，每条连线写成一句话。
      3. 节点是原文和页面。连线有三种：主题收录（主题收录它的原文、总结、概念和实体）、正文里的 \`[[链接]]\`、摘录挂在原文上。
      4. 连线有方向：收录从主题指向内容，摘录从摘录指向原文，正文链接从写链接的页面指向被链接的一方。「谁引用了 X」看指向 X 的连线，「X 引用了谁」看从 X 出发的连线。
3. 各 action 不返回什么
   1. \`list\` 只列清单，不给正文。
   2. \`search\` 只给命中的片段，不给全文，也不懂同义词。
   3. \`read\` 一次只读一篇；读不了主题，主题没有正文。
   4. \`map\` 只给节点和连线，不读内容，也不替你归纳。
4. 调用示例
   1. 有哪些主题：\`{"action":"list"}\`
   2. 一个主题里的总结：\`{"action":"list","topic":"大模型评测","kind":"总结"}\`
   3. 哪里讲过某个词：\`{"action":"search","query":"注意力机制"}\`
   4. 一份原文写了什么：\`{"action":"read","title":"Attention Is All You Need","kind":"原文"}\`
   5. 一个概念周围有什么：\`{"action":"map","title":"Transformer","hops":2}\``,
  en: `Look at what the topics hold: a topic's properties, one source or page in full, the relations of one node on the map, and a search inside the topics. It only reads and changes nothing. Creating and editing pages belongs to \`edit_page\`; creating, changing and deleting topics to \`manage_topics\`; what arrives in subscriptions to \`check_feeds\`; what the user has open in the app right now to \`get_app_context\`.

1. A topic contains materials (sources) and pages
   1. Sources are web pages, EPUB, PDF, video and other formats. A source belongs to exactly one topic; other topics can only cite it. Sources in no topic are unsorted (\`未归类\`).
   2. Pages are summaries, concept pages, entity pages and excerpts.
   3. \`kind\` has six fixed Chinese values, to be passed exactly as written: \`主题\` (Topic), \`原文\` (Source), \`总结\` (summary), \`概念\` (concept), \`实体\` (entity), \`摘录\` (excerpts). \`status\` has three: \`待研究\` (To research), \`研究中\` (In progress), \`阶段完成\` (Done for now). Results may show the English kind names, and those are accepted as well.
2. \`action\` is required, one of four
   1. \`list\`: which there are. What you pass decides what is listed.
      1. Nothing: all topics, grouped by research state (in progress, to research, done for now), each with its intro, its numbers of sources and pages and its last update. \`status\` lists one state only. With more than ${TOPIC_LIST_FULL} topics only a grouped overview comes back (\`mode: "summary"\`, each group with topic names only); then pass \`status\` for one group in detail, or \`topic\` for one topic.
      2. \`topic\`: that topic in detail: research state, intro, update time, and its sources, summaries, concepts, entities and excerpts. With \`kind\` added, only that kind of the topic, with the titles. More than ${SOURCE_LIST_FULL} sources are compacted to title, short ID and type (\`sources_mode: "compact"\`); of more than ${LIST_LIMIT} only the first ${LIST_LIMIT} and the total come back: page through the rest with \`kind\` \`原文\` together with \`topic\` and \`offset\`, or find one with \`search\`.
      3. \`topic\` \`未归类\` (Unsorted): the sources not yet in any topic, with their names.
      4. \`kind\` alone: everything of that kind in the whole library, each with its topic. With more than ${LIST_LIMIT} there is no flat list but an overview by topic (\`mode: "summary"\`: the count and the newest few titles of each group); open a group by passing \`topic\` as the call in \`expand\` shows.
      5. Listing by \`kind\` gives ${LIST_LIMIT} rows per page; while rows remain the result carries \`next_offset\`, which you pass back unchanged as \`offset\`.
   2. \`search\`: where something is, and whether there is any. \`query\` is required.
      1. It searches by keywords: of sources the text only, not the title (to find a source by its title use \`read\`); of topics and pages the title as well. \`topic\` limits it to one topic, \`kind\` to one kind across all topics.
      2. Each hit gives kind, title, topic, short ID or path, and the number of matches. At most ${SEARCH_LIMIT} hits come back; beyond that the spread of all hits is added as \`by_topic\` and \`by_kind\`: narrow with one of those \`topic\` or \`kind\` values and search again.
      3. Snippets of sources carry their character position; to read on, put it into the \`offset\` of \`read\`, which jumps straight to that passage.
   3. \`read\`: what exactly one item says. \`title\` is required.
      1. Items of every kind, sources included, are found by title: within \`topic\` when it is passed, else in the whole library. A single match is read at once, and \`kind\` and \`topic\` in the result say which kind it is and where it belongs.
      2. Reading a source returns its title, its topic, its format and its text, which you sum up; when you did not read the whole text, tell the user which part you read.
      3. Reading a page returns its title, kind, topic and body, and at the end who references it.
      4. A daily briefing is named by its date: pass that as \`title\`, such as "2026-10-16".
      5. An interactive module in the body comes back as the one-line placeholder \`[quillmere-module m1: title (react, code omitted)]\`; \`module\` \`m1\` reads that module's full source and attributes. A picture that was pasted into the page has the placeholder \`quillmere-picture:p1\` as its address.
   4. \`map\`: what an item is connected to. \`title\` is required.
      1. It takes the relation graph around the item named by \`title\`: \`hops\` is ${DEFAULT_HOPS} by default, for direct relations only, and at most ${MAX_HOPS}, for relations of relations.
      2. It returns the surrounding nodes, with kind and short ID, and the connections grouped by kind, each written as a sentence.
      3. Nodes are sources and pages. There are three kinds of connection: filing in a topic (a topic includes its sources, summaries, concepts and entities), a \`[[link]]\` in a body, and an excerpt attached to a source.
      4. Connections have a direction: filing points from the topic to the item, an excerpt to its source, a body link from the linking page to the linked one. Read "who references X" from the lines that point to X, and "what X references" from the lines that go out of X.
3. What the actions do not return
   1. \`list\` only lists, without body text.
   2. \`search\` gives only the matching snippets, not the full text, and does not understand synonyms.
   3. \`read\` reads one item per call, and cannot read a topic, which has no body.
   4. \`map\` gives nodes and connections only; it neither reads content nor sums up for you.
4. Example calls
   1. Which topics there are: \`{"action":"list"}\`
   2. The summaries of one topic: \`{"action":"list","topic":"大模型评测","kind":"总结"}\`
   3. Where a term was discussed: \`{"action":"search","query":"注意力机制"}\`
   4. What one source says: \`{"action":"read","title":"Attention Is All You Need","kind":"原文"}\`
   5. Everything around a concept: \`{"action":"map","title":"Transformer","hops":2}\``,
}

/**
 * Tells the model how to go on when a name matches nothing or several items, with a way back
 * through the arguments for each case. Same name but different kinds: the kind in parentheses goes
 * into `kind`, which works in both languages because that argument lists the Chinese and the
 * English names. Same name and same kind: the path or short ID goes into `title`, so there is no
 * separate argument for it. Changing what `title` or `kind` accepts therefore means changing this
 * text as well.
 */
const rules = {
  zh: `**少列全部主题**：\`list\` 不传 \`topic\` 会返回每一个主题和它的介绍（超过 ${TOPIC_LIST_FULL} 个时每组只给名字），只在用户想看有哪些主题时才用。要确认一个名字是不是主题，或者找某一个主题，就用 \`list\` 把这个名字传给 \`topic\`（没匹配上会返回最接近的候选）；要找东西在哪，用 \`search\`。

**匹配与重名**：主题名和标题都是模糊匹配。没匹配上会返回最接近的候选，这时去问用户，不要自己挑一个；只匹配到一个就直接用。同名但类型不同时，报错里列出「标题（类型）」，把括号里的类型传给 \`kind\` 再调一次。同名且类型相同时，每一项会列出它的所属和关联（没有关联的给修改时间和正文第一句），行尾是路径（原文是短 ID）：让用户选，再把选中项的路径原样填回 \`title\`。**路径只用于回传，不必念给用户。**某个 action 用不上的参数会被忽略，结果里会写明是哪些；缺少必传参数会被拒绝，并告诉你要补什么。`,
  en: `**Don't list every Topic**: \`list\` without \`topic\` returns every topic with its intro (beyond ${TOPIC_LIST_FULL} topics only the names of each group), so use it only when the user wants to see which topics there are. To check whether a name is a topic, or to find one topic, call \`list\` with \`topic\` set to that name (when nothing matches, the closest candidates come back); to find where something is, use \`search\`.

**Matching and duplicate names**: topic names and titles are fuzzy-matched. When nothing matches, the closest candidates come back: ask the user instead of picking one yourself. A single match is used at once. When the same name exists with different kinds, the error lists "title (kind)" entries: call again with \`kind\` set to the kind in parentheses. When the same name exists with the same kind, each item is listed with what it belongs to and is related to (an item without relations with its modification time and the first sentence of its body), each line ending with a path (a short ID for a source): let the user choose, and pass that path back unchanged in \`title\`. **The path is only for passing back; there is no need to read it out to the user.** Arguments that an action does not use are ignored, and the result names them; a missing required argument is rejected with what to add.`,
}

/**
 * The list of actions in each entry says where the argument applies, and the description repeats
 * it in words, so both must change together: `topic` leaves out `map` and says so. Arguments
 * needed by one action only, such as `query` for `search`, are called required just in their text.
 * `offset` has two units, characters for `read` and rows for `list`, so a `next_offset` is of use
 * only to the action that returned it. `hops` is written out as an object because it carries a
 * minimum and a maximum, which the `number` calls here do not pass.
 */
const args: Record<string, ToolArgument> = {
  action: actionArg(
    ['list', 'search', 'read', 'map'],
    '必传。list：有哪些；search：在哪里、有没有；read：写了什么；map：和什么有关联。',
    'Required. list: which there are; search: where, and whether there is any; read: what it says; map: what it is connected to.',
  ),
  topic: text(
    ['list', 'search', 'read'],
    '主题名，模糊匹配。list：列这个主题里的全部内容（「未归类」是还没放进任何主题的原文），配 kind 只列这一类；search、read：把范围限定在这个主题里。map 不用。',
    'A topic\'s name, fuzzy-matched. list: everything in this topic ("未归类" means the sources not yet in any topic), with kind only that kind; search, read: limit the scope to this topic. Not used by map.',
  ),
  kind: oneOf(
    [...KINDS, ...Object.values(KIND_NAMES_EN)],
    ['list', 'search', 'read', 'map'],
    '内容的类型。list：不传 topic 时列全库的这一类，传了 topic 只列该主题里的这一类；search：只搜这一类，不传就搜所有类型；read、map：同名时只要这一类（照抄重名报错里括号中的类型）。',
    'The kind of item. Pass the Chinese value exactly as written: 主题 (Topic), 原文 (Source), 总结 (summary), 概念 (concept), 实体 (entity), 摘录 (excerpts); or the English name that a result shows. list: without topic, this kind across the library; with topic, only this kind in the topic; search: only this kind, all kinds when absent; read, map: among items of the same name, only this kind (copy the kind in parentheses of the duplicate-name error).',
  ),
  status: oneOf(
    ['待研究', '研究中', '阶段完成'],
    ['list'],
    'list：只列这个研究状态的主题。可选；传了 topic 时忽略。',
    'list: only the topics in this research state. Pass the Chinese value exactly as written: 待研究 (To research), 研究中 (In progress), 阶段完成 (Done for now). Optional; ignored when topic is passed.',
  ),
  query: text(
    ['search'],
    'search：必传。关键词，按字面子串匹配；用空格隔开的几个词必须都命中，加引号的短语整体匹配，原文在中间换行也能找到。至少两个字母或一个汉字。',
    'search: required. Keywords, matched as literal substrings; words separated by spaces must all match, a quoted phrase matches whole, also across line breaks. At least 2 letters, or one Chinese character.',
  ),
  title: text(
    ['read', 'map'],
    'read：必传，要读的那一篇；map：必传，关系图的中心。传原文或页面的标题，模糊匹配，没匹配上会返回候选；也可以传原文的短 ID 或页面的路径（重名候选行末尾的那个，原样填回）。直接传用户说的名字，不用先搜。',
    "read: required, the item to read; map: required, the centre of the map. The title of a source or page, fuzzy-matched; without a match, candidates come back. Also a source's short ID or a page's path (the one at the end of a duplicate-name candidate line, passed back unchanged). Pass the name the user said; there is no need to search first.",
  ),
  hops: {
    type: 'integer',
    minimum: 1,
    maximum: MAX_HOPS,
    description: {
      zh: `map：看几跳。默认 ${DEFAULT_HOPS}（直接关系），最多 ${MAX_HOPS}（关系的关系）。`,
      en: `map: how many hops. Default ${DEFAULT_HOPS} (direct relations), at most ${MAX_HOPS} (relations of relations).`,
    },
    actions: ['map'],
  },
  module: text(
    ['read'],
    'read：可选。占位里的模块 id（如 m1），读这个模块的完整源码和属性。',
    'read: optional. A placeholder id such as m1, to read the full source and the attributes of that module.',
  ),
  offset: number(
    ['list', 'read'],
    `read：从第几个字符开始读；list 配 kind：从第几条开始列，一页 ${LIST_LIMIT} 条。可选，默认 0；要接着看，填上一次结果里的 next_offset。`,
    `read: the character at which to start; list with kind: the row at which to start, ${LIST_LIMIT} per page. Optional, default 0; to go on, pass the next_offset of the previous result.`,
  ),
  max_chars: number(
    ['read'],
    `read：这一次最多返回多少个正文字符。可选，默认 ${RAW_DEFAULT_CHARS}，最多 ${RAW_MAX_CHARS}。`,
    `read: the largest number of body characters to return this time. Optional; default ${RAW_DEFAULT_CHARS}, at most ${RAW_MAX_CHARS}.`,
  ),
  format: oneOf(
    ['concise', 'detailed'],
    ['read'],
    'read：详略，默认 concise。detailed 会带上每段末尾的块 id，带出处的引用需要它。',
    'read: the level of detail, default concise. detailed adds the block id at the end of each paragraph, which quotations with source marks need.',
  ),
}

/**
 * Puts the parts above together under the name by which the model calls the tool. The annotations
 * are hints to the client and enforce nothing, so they have to stay true to what the tool does. An
 * action that changed a page or a topic would make `readOnlyHint` wrong, as well as the sentence
 * in the summary that promises to change nothing. `openWorldHint` is false because the tool works
 * on the user's own library and not on the open web.
 */
export const browseTopicsDefinition: ToolDefinition = {
  name: 'browse_topics',
  summary,
  rules,
  args,
  annotations: {
    title: { zh: '看知识库', en: 'Browse topics' },
    readOnlyHint: true,
    destructiveHint: false,
    idempotentHint: true,
    openWorldHint: false,
  },
}

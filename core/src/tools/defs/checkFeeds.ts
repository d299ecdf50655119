// The description of `check_feeds` for the model.

import {
  BODY_DEFAULT_CHARS,
  BODY_MAX_CHARS,
  LATEST_TOTAL,
  LIST_CAP,
  LIST_COMPACT,
  LIST_FULL,
  REFRESH_TIMEOUT_MS,
} from '../checkFeeds/limits.ts'
import { actionArg, flag, number, oneOf, type ToolArgument, type ToolDefinition, text, texts } from './definition.ts'

/**
 * The first part of the tool's description; `tableIn` picks one language and `toolDefs` appends
 * the rules. The limits are inserted from their constants when the module loads, so the numbers
 * told to the model follow a change there. The compact band starts at `LIST_FULL + 1` so that the
 * bands adjoin: were the limit 50, flat rows would end at 50 and the compact list begin at 51. The
 * catalogue test parses the example calls, so each must stay valid JSON on one line, end that line
 * with its backtick, and use only arguments that its action lists in `args`.
 */
const summary = {
  zh: `看订阅的内容：按时间、来源、分类看更新，读一篇文章，读信息速递。只读；读一篇默认把它标为已看，和在 app 里点开一样。关注和取关、整理分类、把文章标为已看或删除用 \`manage_feeds\`；已经收进主题的原文用 \`browse_topics\`；写速递用 \`edit_page\`；把文章收进主题用 \`manage_topics\` \`move\`。

1. 名词
   1. 订阅源：用户关注的网站、RSS 或账号。app 定时拉取它的新文章，拉到的每一篇是一个条目。
   2. 分类：用户给订阅源分的组，不是研究主题。没分组的源在「未分类」里。
   3. 条目的状态是未看、已看或已收录（收进了主题，会带上主题名）。查各种状态时，还会列出已归档（没处理、被自动清走的）和已忽略（用户删掉的）。
   4. 速递：汇总一天订阅更新的页面，一天一份，以日期为名。
2. \`action\` 必传，二选一
   1. \`list\`：回答「有什么更新」「有没有讲某件事的文章」。\`category\`、\`feed\`、\`period\`、\`query\`、\`status\` 都是筛选条件，可以叠加；都不传就只看未看的。
      1. 什么都不传，或只传 \`status\` 为 \`unseen\`：未看概况，先按分类、再按源分组。每个源带未看条数和最新几条未看的标题，全部最多 ${LATEST_TOTAL} 条标题；没有未看的源不列。另有数据截至的时间，以及最近一次拉取失败的源和原因。
      2. 传 \`period\`：这段时间的更新，各种状态都算。今天、昨天、最近一周可以直接写，也可以写到分钟的区间。新关注的源补拉进来的老文章（发布时间比区间早两天以上）不列也不计数，结果里只说跳过了几条；\`include_old\` 为 true 时才列出，带 \`old\` 标记，速递不收这些。
      3. 传 \`category\` 或 \`feed\`：只看这个分类或这个源，名字模糊匹配。几个一起看用数组 \`categories\`、\`feeds\`，和 \`category\`、\`feed\` 取并集。
      4. 传 \`query\`：按关键词找条目，只搜标题和摘要，不搜全文，各种状态都算。空格分开的词都要命中，加引号的短语算一个词。「这篇收过没有、收进了哪个主题」也这样查。
      5. 返回的形状看命中条数：${LIST_FULL} 条以内平铺，每条有 \`item\` 短 ID、标题、来源、分类、到达时间、一句摘要和状态（已收录的带主题名）；${LIST_FULL + 1} 到 ${LIST_COMPACT} 条是精简清单（短 ID、标题、来源、到达时间、状态，没有摘要），前面的 \`by_category\` 是各分类的分布；超过 ${LIST_COMPACT} 条不平铺，只给 \`groups\`（按分类和源计数，每个源附最新几条标题）和 \`expand\`（怎么展开一组）。命中太多时 \`count\` 到 ${LIST_CAP} 为止，并带上 \`count_capped\`。
      6. 要逐条过完（比如给速递取素材），用 \`offset\` 翻页：从 0 开始，每页 ${LIST_FULL} 条，带摘要；\`next_offset\` 是下一页的起点，原样传回；没有 \`next_offset\` 就是最后一页。
   2. \`read\`：回答「这一篇讲了什么」，或者读速递。\`item\` 和 \`digest\` 必须传一个，也只能传一个。
      1. \`item\`：读一篇，传 \`list\` 给的短 ID。返回标题、来源、发布时间、链接和正文。库里没有全文时 app 会现抓一次；抓不到就返回摘要并注明。正文太长会截断，结果末尾的 \`next_offset\` 是下一段的起点，原样填进 \`offset\`。
      2. 读过默认标为已看。写速递时细看某一篇，把 \`mark_seen\` 传 false，不要改动用户的状态。
      3. \`digest\`：读一份速递，传日期或 \`latest\`。返回正文、写入时间、用户有没有改过、这一天该用的素材时间范围和上一份速递的要点（这两样写速递时用），末尾是往期速递的日期和写入时间，「哪几天有速递」看这里。这一天没有速递就直说没有；时间范围、上一份的要点和往期列表照样会给。
      4. 对用户默认只给文章标题和简短总结，用户要了才给全文。
3. 不返回什么
   1. \`list\` 不带正文，也不改状态。不要为了看看有什么就逐篇读几十条；结果多时先把分布告诉用户，再展开用户关心的分类，不要把每一页都翻完。
   2. 标已看或删除不用先列清单：直接把源、分类或时间范围交给 \`manage_feeds\` \`mark\`。
   3. \`read\` 一次读一篇。要总结几篇或一天的更新，先 \`list\`，再逐篇 \`read\`，读完再回答，不要只凭一句摘要。
   4. 源的站点、拉取间隔、是否暂停不在这里，在 \`manage_feeds\`。
4. 调用示例
   1. 有什么更新：\`{"action":"list"}\`
   2. 今天有什么更新：\`{"action":"list","period":"today"}\`
   3. 某个源最近一周：\`{"action":"list","feed":"河流周刊","period":"week"}\`
   4. 找讲某件事的文章：\`{"action":"list","query":"agent"}\`
   5. 几个分类一起看：\`{"action":"list","categories":["科技","历史"]}\`
   6. 接着往下翻：\`{"action":"list","category":"科技","offset":100}\`
   7. 读一篇：\`{"action":"read","item":"3f9a1c2e"}\`
   8. 读某一天的速递：\`{"action":"read","digest":"2026-10-16"}\``,
  en: `Look at subscription content: the updates by time, feed and category, one article, and the daily briefing. It only reads; reading an article marks it seen by default, as opening it in the app does. Following and unfollowing feeds, organising categories, and marking articles seen or deleted belong to \`manage_feeds\`; sources already saved into a topic belong to \`browse_topics\`; writing the briefing belongs to \`edit_page\`; saving an article into a topic belongs to \`manage_topics\` \`move\`.

1. Terms
   1. Feed: a website, RSS feed or account that the user follows. The app fetches its new articles on a schedule, and each fetched article is an item.
   2. Category: a group into which the user puts feeds; it is not a research topic. Feeds without a group are in "未分类" (Uncategorized; pass the Chinese value as it stands).
   3. An item is unseen, seen or saved (saved into a topic, shown with the topic's name). A list of every status also holds archived items (swept away unhandled) and ignored ones (deleted by the user).
   4. Briefing: a page that sums up the feed updates of one day; there is one per day, named by its date.
2. \`action\` is required, one of two
   1. \`list\`: answers "what is new" and "is there an article about this". \`category\`, \`feed\`, \`period\`, \`query\` and \`status\` filter and combine; with none of them only unseen items count.
      1. No arguments, or only \`status\` \`unseen\`: an overview of the unseen updates, grouped by category and then by feed. Each feed has its number of unseen items and the titles of its newest unseen ones, at most ${LATEST_TOTAL} titles in all; feeds with nothing unseen are left out. It also gives the time up to which the data reaches, and the feeds whose last fetch failed, with the reason.
      2. With \`period\`: the updates of that range, with every status. Name today, yesterday or the past week directly, or give a range down to the minute. The old articles that a newly followed feed brought in (published more than two days before the range) are neither listed nor counted; the result only says how many were skipped. With \`include_old\` true they are listed with an \`old\` mark; the briefing does not take them.
      3. With \`category\` or \`feed\`: only that category or feed, the name fuzzy-matched. For several at once use the arrays \`categories\` and \`feeds\`, which are united with \`category\` and \`feed\`.
      4. With \`query\`: items found by keywords in titles and summaries only, not in the full text, with every status. All space-separated words must match; a quoted phrase counts as one word. This also answers whether an article was saved, and into which topic.
      5. The shape follows the number of matches. Up to ${LIST_FULL}: flat rows, each with the \`item\` short ID, title, feed, category, arrival time, a one-line summary and the status (saved items with the topic's name). ${LIST_FULL + 1} to ${LIST_COMPACT}: a compact list (short ID, title, feed, arrival time, status, no summary) headed by \`by_category\`, the spread over the categories. More than ${LIST_COMPACT}: no flat list, but \`groups\` (counts by category and feed, each feed with its newest few titles) and \`expand\` (how to open one group). With very many matches \`count\` stops at ${LIST_CAP} and \`count_capped\` is added.
      6. To go through every item (for example to gather material for the briefing), page with \`offset\`: start at 0; each page holds ${LIST_FULL} full rows with summaries; \`next_offset\` is the start of the next page, pass it back unchanged; no \`next_offset\` means the last page.
   2. \`read\`: answers "what does this one say", and reads the briefing. Exactly one of \`item\` and \`digest\` is required.
      1. \`item\`: one article, by the short ID from \`list\`. Returns the title, feed, publishing time, link and body. When the library holds no full text, the app fetches the article once; when that fails, the summary is returned with a note. A long body is cut; \`next_offset\` at the end of the result is the \`offset\` of the next part, pass it back unchanged.
      2. Reading marks the item seen by default. While writing the briefing, pass \`mark_seen\` false to look closely at an article without changing the user's status.
      3. \`digest\`: one briefing, by its date or \`latest\`. Returns the body, the time it was written, whether the user edited it, the time range of material to use for that day and the key points of the previous briefing (both for writing the briefing), and at the end the past briefings with date and write time, which answers which days have a briefing. When the day has none, say so plainly; the range, the previous key points and the list are given all the same.
      4. Give the user the article's title and a short summary by default, and the full text only when asked.
3. What the actions do not return
   1. \`list\` carries no body text and changes no status. Do not read dozens of items one by one to see what is there; with many results, tell the user the spread first and open the categories they care about, without paging through everything.
   2. Marking seen or deleting needs no listing first: give the feeds, categories or time range directly to \`manage_feeds\` \`mark\`.
   3. \`read\` reads one item per call. To sum up several items or a day's updates, list first, then read them one by one, and answer after reading, never from the one-line summaries alone.
   4. A feed's site, fetch interval and paused state are not here but in \`manage_feeds\`.
4. Example calls
   1. What is new: \`{"action":"list"}\`
   2. What is new today: \`{"action":"list","period":"today"}\`
   3. One feed's past week: \`{"action":"list","feed":"River Weekly","period":"week"}\`
   4. Articles about a subject: \`{"action":"list","query":"agent"}\`
   5. Several categories at once: \`{"action":"list","categories":["Technology","History"]}\`
   6. A later page: \`{"action":"list","category":"Technology","offset":100}\`
   7. Read one article: \`{"action":"read","item":"3f9a1c2e"}\`
   8. Read one day's briefing: \`{"action":"read","digest":"2026-10-16"}\``,
}

/**
 * Joined to the summary by a blank line, so the bold headings open paragraphs of their own after
 * the numbered outline. The timeout constant is in milliseconds and the text speaks of seconds,
 * hence the division by 1000: 8000 would read as 8, and 2500 as 2.5. What is said here about
 * unused arguments depends on the action lists in `args`, since `argsOf` reads those to tell which
 * arguments an action uses. Both languages must state the same behaviour, because a client gets
 * only one of them.
 */
const rules = {
  zh: `**匹配与报错**：\`category\` 和 \`feed\` 模糊匹配；匹配不到时结果会列出相近的名字，问用户是哪一个，不要自己挑。\`item\` 找不到，可能已经删了，把 \`status\` 传 \`all\` 重新列一次。\`period\` 写错时结果会列出接受的写法，照着改。某个 action 用不上的参数会被忽略，结果里会点名；缺必传参数会被拒绝，并说明要补什么。

**数据新不新**：app 开着时，\`list\` 先拉一遍到期的源，最多等 ${REFRESH_TIMEOUT_MS / 1000} 秒再回答；app 没开时直接读库。app 没开或没来得及拉完，结果的 \`data_note\` 都会注明数据截至上次拉取。`,
  en: `**Matching and errors**: \`category\` and \`feed\` are fuzzy-matched; when nothing matches, the result lists similar names: ask the user which one is meant instead of picking one yourself. An \`item\` that is not found may have been deleted; list again with \`status\` \`all\`. When \`period\` is written wrongly, the result lists the accepted forms; follow them. Arguments that an action does not use are ignored, and the result names them; a missing required argument is rejected with what to add.

**How fresh the data is**: when the app is open, \`list\` first fetches the feeds that are due, waiting at most ${REFRESH_TIMEOUT_MS / 1000} seconds, and then answers; when it is closed, the tool reads the library directly. With the app closed or the wait run out, \`data_note\` in the result says that the data is as of the last fetch.`,
}

/**
 * The keys become the schema's property names, in this order. The list of actions given to each
 * helper feeds `argsOf` and is removed before the schema reaches the model: for `read` it yields
 * action, item, digest, mark_seen, offset and max_chars. An argument that gains an action must be
 * added to that list, or it counts as unused. `oneOf` takes the accepted values first and the
 * actions second; both are string lists, so the compiler does not notice a swap. That exactly one
 * of `item` and `digest` is required stands only in the descriptions, as the schema marks just
 * `action` as required.
 */
const args: Record<string, ToolArgument> = {
  action: actionArg(
    ['list', 'read'],
    '必传。list：有什么更新，有没有讲某件事的文章；read：读一篇文章或一份速递。',
    'Required. list: what is new, is there an article about something; read: read one article or one briefing.',
  ),
  category: text(
    ['list'],
    'list：只看这个分类的源，模糊匹配；没分组的源是「未分类」。匹配不到会返回候选。',
    'list: only the feeds of this category, fuzzy-matched; feeds without a group are "未分类" (Uncategorized; pass the Chinese value as it stands). No match returns candidates.',
  ),
  categories: texts(
    ['list'],
    'list：几个分类一起看，模糊匹配，可以写「未分类」；和 category、feed / feeds 取并集。',
    'list: several categories at once, fuzzy-matched; "未分类" is accepted (Uncategorized; pass the Chinese value as it stands). United with category and feed / feeds.',
  ),
  feed: text(
    ['list'],
    'list：只看这个源，模糊匹配。匹配不到会返回候选。同时只传一个 category 时，这个源必须在那个分类里。',
    'list: only this feed, fuzzy-matched. No match returns candidates. Together with a single category, the feed must be in that category.',
  ),
  feeds: texts(
    ['list'],
    'list：几个源一起看，模糊匹配；和 feed、category / categories 取并集。',
    'list: several feeds at once, fuzzy-matched. United with feed and category / categories.',
  ),
  period: text(
    ['list'],
    'list：时间范围，按条目到达本机的时间算，用本地时间：today、yesterday、week、7d、按天的区间 YYYY-MM-DD..YYYY-MM-DD，或到分钟的区间 YYYY-MM-DD HH:mm..YYYY-MM-DD HH:mm。不传 status 时各种状态都算。',
    'list: a time range by the time the items arrived on this machine, in local time: today, yesterday, week, 7d, a day range YYYY-MM-DD..YYYY-MM-DD or a minute range YYYY-MM-DD HH:mm..YYYY-MM-DD HH:mm. Without status, all statuses count.',
  ),
  status: oneOf(
    ['unseen', 'seen', 'saved', 'all'],
    ['list'],
    'list：只看这种状态，默认 unseen；传了 period 或 query 又没传 status 时是 all。只传 unseen、不带别的筛选，和什么都不传一样，返回未看概况。',
    'list: only this status; default unseen, but all with period or query. unseen alone, without other filters, gives the unseen overview, as passing nothing does.',
  ),
  query: text(
    ['list'],
    'list：关键词，只搜标题和摘要；空格分开的词都要命中。要找文章就用它，不要拉回几百条自己筛。',
    'list: keywords, searched in titles and summaries only; every space-separated word must match. Use it instead of pulling hundreds of items back to filter them yourself.',
  ),
  item: text(
    ['read'],
    'read：list 给的条目短 ID，原样照抄。item 和 digest 必须传一个，也只能传一个。',
    'read: the item short ID from list, copied unchanged. Exactly one of item and digest is required.',
  ),
  digest: text(
    ['read'],
    'read：速递的日期 YYYY-MM-DD，或 latest 表示最近一份。item 和 digest 必须传一个，也只能传一个。',
    'read: the day of the briefing, YYYY-MM-DD, or latest for the most recent one. Exactly one of item and digest is required.',
  ),
  mark_seen: flag(
    ['read'],
    'read：读过是否标为已看，默认 true。写速递时传 false，不改动用户的状态。',
    "read: whether reading marks the item seen; default true. Pass false while writing the briefing, so that the user's status is not changed.",
  ),
  offset: number(
    ['list', 'read'],
    `从哪里开始，可选，默认 0；接着看就传上一次结果的 next_offset。read：正文的第几个字；list：第几条（带摘要的完整条目，每页 ${LIST_FULL} 条）。`,
    `Where to start; optional, default 0; to go on, pass next_offset of the previous result. read: the character of the body; list: the row (full rows with summaries, ${LIST_FULL} per page).`,
  ),
  max_chars: number(
    ['read'],
    `read：这一次最多返回多少字正文，可选，默认 ${BODY_DEFAULT_CHARS}，最多 ${BODY_MAX_CHARS}。`,
    `read: the most body characters to return this time; optional, default ${BODY_DEFAULT_CHARS}, at most ${BODY_MAX_CHARS}.`,
  ),
  format: oneOf(
    ['concise', 'detailed'],
    ['list'],
    'list：详细程度，默认 concise；要每篇文章的链接传 detailed。',
    "list: the level of detail; default concise. Pass detailed to get each article's link.",
  ),
  include_old: flag(
    ['list'],
    'list：和 period 一起用，把新关注的源补拉进来的老文章也列出来，默认 false。写速递时不要传。',
    'list: with period, also list the old articles that newly followed feeds brought in; default false. Do not pass it while writing the briefing.',
  ),
}

/**
 * Both language tables are built from this one object, and `title` is reduced to the chosen
 * language there. `readOnlyHint` is false although the summary speaks of reading only, because
 * `read` marks an item as seen unless `mark_seen` is false. `openWorldHint` is true because feeds
 * and missing full texts are fetched from outside. Repeating a call leaves an already seen item
 * seen, which fits `idempotentHint`. The actions in `args` must equal those of `CHECK_ACTIONS` in
 * the same order, since the catalogue test compares the two lists.
 */
export const checkFeedsDefinition: ToolDefinition = {
  name: 'check_feeds',
  summary,
  rules,
  args,
  annotations: {
    title: { zh: '看订阅', en: 'Check feeds' },
    readOnlyHint: false,
    destructiveHint: false,
    idempotentHint: true,
    openWorldHint: true,
  },
}

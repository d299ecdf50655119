// The description of `manage_feeds` for the model.

import { actionArg, flag, oneOf, type ToolArgument, type ToolDefinition, text, texts } from './definition.ts'

/**
 * The text comes in two languages with the same numbering, so a rule changed at one number in `zh`
 * has to change at that number in `en`. Both are template literals: a backtick inside must be
 * escaped or it ends the string, and a dollar sign before a brace would be read as an expression.
 * To the compiler this is plain text, so nothing ties the action and argument names in it to the
 * keys of `args`; rename them together. "未分类" stays Chinese in the English text because the model
 * passes it as a literal value.
 */
const summary = {
  zh: `管理订阅源：发现和查看源、关注、取消关注、改源和分类的设置、批量改文章状态。除了 \`list\`，每个 action 都会真的改用户的数据。订阅里有什么更新、某篇文章说了什么，用 \`check_feeds\`；把文章收录进主题，用 \`manage_topics\` 的 \`move\`。

1. 总的做法
   1. 用户点名的操作直接做，不要先问「确认吗」，做完再汇报结果。
   2. 源名和分类名照用户说的传，会模糊匹配；没匹配上时结果里有候选，再拿候选去问用户。三处更严：把源放进去的那个分类，名字要完全一致（不分大小写）；会改动东西的操作，只认完整的名字或名字里唯一的一段；删除类的操作，只认完整的名字。
   3. 订阅分类是用户给源分的组，不是研究主题。没分组的源在「未分类」里。
   4. 会改动东西的调用，点名的几样互相限定：源和分类一起传，只指这几个源，它们得在这些分类里；条目和源或分类一起传，只指这几条。\`follow\` 和 \`update\` 里的 \`category\` 不算，它说的是放进哪里。
2. \`action\` 必传，五选一
   1. \`list\`：有哪些源，只读。
      1. 只有一份清单：app 内置的精选目录加上用户自己导入的源，按目录分组（自己导入的单独一组），每个源带名字和一句话介绍，已关注的有标记。
      2. 已关注的源还带分类、站点、拉取频率、是否暂停、上次拉取时间和失败原因；用户自己导入的标着 \`self_added\`。
      3. \`followed\` 为 true 只看已关注的，false 只看没关注的。\`query\` 按关键词或目录分组筛，搜源名、介绍、地址和分组名；几个相关的词用空格隔开放进同一个 \`query\`（命中任意一个就算，命中多的排前面），不要一个词调一次。\`category\` 只看用户某个分类里的源。用户要推荐新的源时，默认只给还没关注的。
      4. 结果里 \`your_categories\` 是用户的分类，\`category_counts\` 是每个分类里关注了几个源；想知道用户有哪些分类，看这两项就够了，不用把源都列出来。清单里的分组是目录的分组，不是用户的分类。
      5. 源多时不会全部列出：没缩小范围时先给分组概览（只看已关注的就按用户的分类分组），每组给数量和前几个名字，照结果里的提示展开某一组；带了 \`query\` 或 \`category\` 仍然很多时，只给精简的行。
   2. \`follow\`：关注。必传 \`targets\`，一个或几个；关注几个源只调一次，不要一个源调一次。
      1. 每一项可以是目录里的源名、网站链接、RSS 直链或 \`rsshub://\` 路由，工具自己会分辨。一个网站有几个订阅地址时，结果会列出候选，问用户要哪一个。
      2. \`category\` 是用户自己的分类，这次关注的源都放进去。用户没说放哪就不传，源会进「未分类」；否则从 \`list\` 返回的 \`your_categories\` 里选。分类不存在会被拒绝，一个都不关注；只有用户明确要建这个分类，才传 \`new_category\` 为 true。目录的分组名不是分类。
      3. 已经关注过的源会带着名字告诉你，不会重复添加。几个源各有各的结果，一个失败不影响别的。
      4. 首次拉到的往期文章按已看处理，不算更新；不要补一句「订阅成功但没有更新」。
   3. \`unfollow\`：取消关注。点名用 \`feeds\`，一次可以传几个；按分类用 \`categories\`（或 \`category\`）；全部取消用 \`all\` 为 true。
      1. 用户点名的目录里的源，直接取消，不用确认。
      2. 用户点名的自己导入的源，第一次调用不会删，只返回一句提醒（目录里没有它，想恢复只能重新贴链接）；同一次调用里的目录源照常取消。把提醒转告用户，用户确认后再对这些源带 \`confirm\` 为 true 调一次。
      3. 按分类或全部取消：第一次调用一个都不取消，只返回影响面（哪些源、会删多少条目、从中收录的多少份资料会保留）。告诉用户，用户确认后原样带 \`confirm\` 为 true 再调一次。分类本身不会删；删分类用 \`update\` 的 \`delete_category\`。
      4. 取消关注会连带删掉这个源的全部文章；已经收录进主题的资料不动。结果里有删了多少条目、保留了多少份资料。
   4. \`update\`：改设置。改源用 \`feeds\`、\`categories\` 或 \`all\` 指定；改分类本身只传 \`category\`。
      1. 改源：\`feeds\` 是一个或几个源名，\`categories\` 是这些分类里的全部源，\`all\` 为 true 是全部源。再说改什么：\`paused\` 暂停或恢复，\`interval\` 拉取频率，\`category\` 放进哪个分类（没有就新建，「未分类」是移出分类），\`title\` 显示名称（一次只能改一个源）。只改设置，不动已有文章，不用确认。
      2. 改分类：不传 \`feeds\`，用 \`category\` 指定分类。带 \`new_name\` 是改名；带 \`delete_category\` 为 true 是删除，只去掉分组，里面的源变成未分类、仍然关注着；两个都不带就新建一个空分类。
      3. 一次删几个分类：\`categories\` 加 \`delete_category\` 为 true，各有各的结果，一个没找到不影响别的。
   5. \`mark\`：改文章状态。必传 \`status\`，再加至少一个范围：\`items\`（单篇）、\`feed\` 或 \`feeds\`（整个源）、\`category\` 或 \`categories\`（整个分类）、\`all\` 为 true（订阅里的全部）。
      1. \`status\` 二选一：\`seen\` 标已看，\`deleted\` 删除。删除的文章不再出现在订阅里，和在 app 里删除一样；已经收录进主题的资料不受影响。
      2. \`items\` 填 \`check_feeds\` 给的条目短 ID；按源、按分类、按全部时可以加 \`period\`，只改这段时间的。
      3. 几个分类放进一次调用，不要一个分类调一次。标已看、删除都不用先列清单；结果里的 \`by_category\` 是每个分类改了多少篇。
      4. 不用确认，结果会说改了多少。只有一个例外，\`all\` 为 true 加 \`deleted\`：第一次调用只返回会删多少，一篇都不删；把数量告诉用户，用户确认后带 \`confirm\` 为 true 再调一次。
3. 调用示例
   1. 推荐投资方面的源：\`{"action":"list","query":"投资","followed":false}\`
   2. 用户关注了哪些源：\`{"action":"list","followed":true}\`
   3. 关注几个并放进已有分类：\`{"action":"follow","targets":["Quanta Magazine","https://example.com"],"category":"AI"}\`
   4. 取消关注几个：\`{"action":"unfollow","feeds":["Quanta Magazine","河流笔记"]}\`
   5. 暂停一个源：\`{"action":"update","feeds":["Quanta Magazine"],"paused":true}\`
   6. 把源挪到另一个分类：\`{"action":"update","feeds":["Quanta Magazine"],"category":"科学"}\`
   7. 给分类改名：\`{"action":"update","category":"AI","new_name":"人工智能"}\`
   8. 把一个分类的文章标已看：\`{"action":"mark","status":"seen","category":"AI"}\`
   9. 一次把几个分类标已看：\`{"action":"mark","status":"seen","categories":["AI科技","投资"]}\`
   10. 全部标已看：\`{"action":"mark","status":"seen","all":true}\`
   11. 取消关注一个分类里的全部源：\`{"action":"unfollow","categories":["投资"]}\`
   12. 暂停全部源：\`{"action":"update","all":true,"paused":true}\``,
  en: `Manage feeds: discover and list them, follow, unfollow, change the settings of feeds and categories, and change article statuses in bulk. Every action except \`list\` really writes the user's data. What is new in the feeds and what an article says belong to \`check_feeds\`; saving an article into a topic belongs to \`manage_topics\` \`move\`.

1. General approach
   1. Do what the user named at once, without first asking "are you sure?", and report the result afterwards.
   2. Pass feed and category names as the user said them. They are fuzzy-matched; when nothing matches, the result gives candidates, and you ask the user with those. Three things are stricter: the category that feeds are put into must have exactly that name (in any letter case); whatever changes something accepts only a whole name or a unique part of one; and whatever deletes accepts only a whole name.
   3. A category is a group into which the user puts feeds, not a research topic. Feeds without a group are in "未分类" (Uncategorized).
   4. In a call that changes something, whatever you name narrows the rest: feeds together with categories mean only these feeds, which must be in those categories; items together with feeds or categories mean only these items. This does not concern \`category\` in \`follow\` and \`update\`, which says where the feeds go.
2. \`action\` is required, one of five
   1. \`list\`: which feeds there are. It only reads.
      1. It is one list: the app's built-in curated directory together with the feeds that the user imported, grouped by directory group (the user's own feeds in a group of their own), each feed with its name and a one-line description, followed feeds marked.
      2. Followed feeds also show their category, site, fetch interval, whether they are paused, the last fetch time and the reason of a failure; feeds that the user imported are marked \`self_added\`.
      3. \`followed\` true lists only followed feeds, false only the others. \`query\` filters by keyword or directory group, searching feed names, descriptions, addresses and group names; put several related words, space-separated, into one \`query\` (any one matching counts, more matches rank higher) instead of one call per word. \`category\` shows only the feeds of one of the user's categories. When the user asks for recommendations, give only feeds not yet followed by default.
      4. \`your_categories\` in the result lists the user's categories, and \`category_counts\` the number of followed feeds in each; these two suffice to learn which categories the user has, without listing every feed. The groups of the list are directory groups, not the user's categories.
      5. Many feeds are not listed whole. Without a narrower scope you first get a group overview (by the user's categories when only followed feeds are listed), each group with its number of feeds and its first few names; open a group as the result suggests. With \`query\` or \`category\` and still many matches, you get compact rows only.
   2. \`follow\`: follow feeds. \`targets\` is required, with one or several entries; follow several feeds in one call, not one call each.
      1. Each entry may be a feed name from the directory, a website link, a direct RSS link or an \`rsshub://\` route; the tool tells them apart. When a website has several feed addresses, the result lists them as candidates; ask the user which one.
      2. \`category\` is one of the user's own categories, and all feeds of the call go into it. When the user did not say where, leave it out and they go to "未分类"; otherwise pick from the \`your_categories\` that \`list\` returned. A category that does not exist is rejected and nothing is followed; pass \`new_category\` true only when the user explicitly wants that category created. Directory group names are not categories.
      3. A feed that is already followed is reported as such, with its name, and is not added twice. With several feeds each gets its own result, and one failure does not stop the others.
      4. The older articles fetched the first time count as seen, not as updates; do not add that "the subscription worked, but there are no updates".
   3. \`unfollow\`: unfollow by name with \`feeds\`, one or several in one call; by category with \`categories\` (or \`category\`); everything with \`all\` true.
      1. A directory feed that the user names is unfollowed at once, without confirmation.
      2. A feed that the user imported and names is not deleted by the first call, which returns only a reminder (the feed is not in the directory, so getting it back means pasting its link again); directory feeds in the same call are unfollowed as usual. Pass the reminder on, and only after the user confirms call again for those feeds with \`confirm\` true.
      3. By category or everything: the first call unfollows nothing and returns only the impact (which feeds, how many items would be deleted, how many sources saved from them would be kept). Tell the user, and only after they confirm repeat the same call with \`confirm\` true. Categories themselves are not deleted; that is \`update\` with \`delete_category\`.
      4. Unfollowing deletes all of the feed's articles too; sources already saved into topics are untouched. The result says how many items were deleted and how many saved sources were kept.
   4. \`update\`: change settings. Name feeds with \`feeds\`, \`categories\` or \`all\`; name a category itself with \`category\` alone.
      1. Feeds: \`feeds\` takes one or more feed names, \`categories\` means every feed in those categories, \`all\` true every feed. Then say what to change: \`paused\` to pause or resume, \`interval\` the fetch interval, \`category\` the category to put them in (created when missing; "未分类" takes them out of their category), \`title\` the display name (one feed only). Only settings change, existing articles are untouched, and no confirmation is needed.
      2. A category: without \`feeds\`, \`category\` names it. With \`new_name\` it is renamed; with \`delete_category\` true it is deleted, which removes only the grouping: its feeds become uncategorized and stay followed. With neither, an empty category is created.
      3. Delete several categories at once with \`categories\` and \`delete_category\` true; each gets its own result, and one that is not found does not stop the others.
   5. \`mark\`: change the status of articles. \`status\` is required, with at least one scope: \`items\` (single articles), \`feed\` or \`feeds\` (whole feeds), \`category\` or \`categories\` (whole categories), \`all\` true (everything in the subscriptions).
      1. \`status\` is \`seen\` to mark seen, or \`deleted\` to delete. Deleted articles no longer show in the subscriptions, the same as a deletion in the app; sources already saved into topics are not affected.
      2. \`items\` takes the item short IDs from \`check_feeds\`; the feed, category and all scopes may add \`period\` to change only that time range.
      3. Put several categories into one call, not one call each. Marking seen or deleting needs no listing first; \`by_category\` in the result reports how many articles changed in each category.
      4. No confirmation is needed, and the result reports how many changed. The one exception is \`all\` true with \`deleted\`: the first call only returns how many would be deleted, and deletes nothing. Tell the user the number and, once they confirm, call again with \`confirm\` true.
3. Example calls
   1. Recommend feeds about investing: \`{"action":"list","query":"investing","followed":false}\`
   2. Which feeds the user follows: \`{"action":"list","followed":true}\`
   3. Follow several into an existing category: \`{"action":"follow","targets":["Quanta Magazine","https://example.com"],"category":"AI"}\`
   4. Unfollow several: \`{"action":"unfollow","feeds":["Quanta Magazine","河流笔记"]}\`
   5. Pause one feed: \`{"action":"update","feeds":["Quanta Magazine"],"paused":true}\`
   6. Move a feed to another category: \`{"action":"update","feeds":["Quanta Magazine"],"category":"科学"}\`
   7. Rename a category: \`{"action":"update","category":"AI","new_name":"人工智能"}\`
   8. Mark one category's articles seen: \`{"action":"mark","status":"seen","category":"AI"}\`
   9. Mark several categories seen in one call: \`{"action":"mark","status":"seen","categories":["AI科技","投资"]}\`
   10. Mark everything seen: \`{"action":"mark","status":"seen","all":true}\`
   11. Unfollow every feed of a category: \`{"action":"unfollow","categories":["投资"]}\`
   12. Pause every feed: \`{"action":"update","all":true,"paused":true}\``,
}

/**
 * What counts as an unused argument can be read from the action lists in `args`. For example,
 * `paused` lists just `update`: sent with `list` it is ignored and named in the result, while sent
 * with `unfollow`, which deletes, the whole call is refused and nothing changes. Moving an
 * argument into or out of an action's list therefore moves it across this line too. The strict
 * half is there because a stray argument may mean that the model had a narrower call in mind, and
 * a deletion would then hit more than was asked for.
 */
const rules = {
  zh: `**报错时怎么办**：链接打得开但找不到订阅地址，说明这个站点没有公开 RSS，可以建议用户试试 \`rsshub://\` 路由。源名或分类名没匹配上时，结果里会列出相近的名字，拿去问用户，不要自己挑一个。某个 action 用不上的参数会被忽略，结果里会点名；但删东西、改整个源的文章状态、或者改整个分类的调用带了用不上的参数，会被整个拒绝，什么都不改。缺必传参数会被拒绝，并告诉你要补什么。

**app 没开时**：本工具的每个 action 都要 app 开着，因为发现订阅地址、拉取和内置目录都在 app 里。app 没开时工具会直说，请用户打开 app 后再试。`,
  en: `**When something fails**: a link that opens but yields no feed address means that the site offers no public RSS; you may suggest an \`rsshub://\` route. When a feed or category name does not match, the result lists similar names; ask the user with them instead of picking one yourself. Arguments that an action does not use are ignored and the result names them, but a call that deletes, marks whole feeds or changes whole categories is refused when it has any, and changes nothing; a missing required argument is rejected with what to add.

**When the app is closed**: every action of this tool needs the app, since feed discovery, fetching and the built-in directory live there. With the app closed the tool says so plainly; ask the user to open the app and try again.`,
}

/**
 * One flat set serves five actions, so what a single action requires, such as `targets` for
 * `follow`, is told in the descriptions. The keys are what the model sends, and `Record<string,
 * ...>` lets a misspelled key compile. `category` changes its role: in `update`, `feeds` ["Quanta
 * Magazine"] with `category` "科学" moves that feed there, but `category` "AI" with `new_name` and
 * no `feeds` renames the category itself. `followed` has three states, since absent means no
 * filter, not false. The description of `interval` explains its values by position, 15m first and
 * 1d last, so reorder both together.
 */
const args: Record<string, ToolArgument> = {
  action: actionArg(
    ['list', 'follow', 'unfollow', 'update', 'mark'],
    '必传。list：看源；follow：关注；unfollow：取消关注；update：改源或分类的设置；mark：改文章状态。',
    'Required. list: see the feeds; follow: follow feeds; unfollow: unfollow feeds; update: change the settings of feeds or of a category; mark: change the status of articles.',
  ),
  query: text(
    ['list'],
    'list：关键词，搜源名、介绍、地址和目录分组名。几个词用空格隔开放在一起，命中任意一个就算，命中多的排前面。',
    'list: keywords, searched in feed names, descriptions, addresses and directory group names. Put several words, space-separated, into one query: any one matching counts, more matches rank higher.',
  ),
  followed: flag(
    ['list'],
    'list：true 只看已关注的，false 只看没关注的；不传就是全部。',
    'list: true for followed feeds only, false for feeds not followed only; all when absent.',
  ),
  category: text(
    ['list', 'follow', 'unfollow', 'update', 'mark'],
    '用户自己的一个分类，模糊匹配；但把源放进去的那个分类按完整名字匹配（不分大小写）。list：只看它里面的源；follow：关注的源放进它；update 带 feeds：把这些源挪进它（「未分类」是移出分类）；update 不带 feeds：要改的分类；mark、unfollow：整个分类（unfollow 要确认）。分类不存在时，update 会新建，follow 会拒绝，除非 new_category 为 true。',
    'One of the user\'s own categories, fuzzy-matched; but the category that feeds are put into is matched by its exact name, in any letter case. list: only its feeds; follow: the category that the followed feeds go into; update with feeds: the category that those feeds move into ("未分类" takes them out of their category); update without feeds: the category to change; mark and unfollow: the whole category (unfollow needs confirmation). A missing category is created by update, and rejected by follow unless new_category is true.',
  ),
  categories: texts(
    ['unfollow', 'update', 'mark'],
    '一次指定用户的几个分类，模糊匹配，可以传「未分类」。mark：它们的文章；unfollow：它们里面的全部源（先返回影响面，确认后带 confirm）；update：改它们里面全部源的设置，带 delete_category 为 true 时则是一次删掉这几个分类。',
    'Several of the user\'s categories at once, fuzzy-matched, "未分类" accepted. mark: their articles; unfollow: every feed in them (the impact first, confirm afterwards); update: the settings of every feed in them, or with delete_category true the deletion of these categories in one call.',
  ),
  all: flag(
    ['unfollow', 'update', 'mark'],
    'true 表示全部已关注的源。mark：全部文章（删除要确认）；unfollow：全部源（先返回影响面，确认后带 confirm）；update：改全部源的设置。',
    'true means every followed feed. mark: all articles (deleting needs confirmation); unfollow: every feed (the impact first, confirm afterwards); update: the settings of every feed.',
  ),
  targets: texts(
    ['follow'],
    'follow：必传，一个或几个源。每一项可以是目录里的源名、网站链接、RSS 直链或 rsshub:// 路由，工具自己会分辨。',
    'follow: required; one or more feeds, each a feed name from the directory, a website link, a direct RSS link or an rsshub:// route. The tool tells them apart.',
  ),
  target: text(
    ['follow'],
    'follow：只关注一个源时可以代替 targets。',
    'follow: may stand instead of targets when one feed is followed.',
  ),
  feed: text(
    ['unfollow', 'update', 'mark'],
    'mark：这个源的全部文章；unfollow：只取消一个源时可以代替 feeds。按名字模糊匹配；没匹配上会返回候选，mark 这一次什么都不改。',
    'mark: all articles of this feed; unfollow: may stand instead of feeds for one feed. Fuzzy-matched by name; no match returns candidates, and for mark nothing of the call is changed.',
  ),
  new_category: flag(
    ['follow'],
    'follow：category 是新分类、而且用户明确要建时才传 true；不传的话，不存在的分类会被拒绝。',
    'follow: true only when category is new and the user explicitly wants it created; without it a missing category is rejected.',
  ),
  confirm: flag(
    ['unfollow', 'mark'],
    'unfollow：用户看过提醒或影响面并确认之后才传 true；点名取消用户自己导入的源，以及按 categories、category、all 取消时需要；点名取消目录里的源不需要。mark：all 加 deleted 时，用户确认删除之后才传 true。',
    'unfollow: true only after the user has seen the reminder or the impact and confirmed; needed for named feeds that the user imported, and for unfollowing by categories, category or all; not needed for named directory feeds. mark: with all and deleted, true only after the user confirmed the deletion.',
  ),
  feeds: texts(
    ['unfollow', 'update', 'mark'],
    '源名，模糊匹配。update：要改设置的一个或几个源（feeds、categories、all 都不传时，改的是 category 指定的分类）；unfollow：要取消关注的源；mark：这些源的文章。',
    'Feed names, fuzzy-matched. update: one or more feeds whose settings change (without feeds, categories and all, the category named by category is the one changed); unfollow: the feeds to unfollow; mark: the articles of these feeds.',
  ),
  paused: flag(
    ['update'],
    'update：true 暂停拉取，false 恢复拉取。',
    'update: true pauses fetching, false resumes it.',
  ),
  interval: oneOf(
    ['15m', '1h', '6h', '1d'],
    ['update'],
    'update：拉取频率，依次是 15 分钟、1 小时、6 小时、1 天。',
    'update: the fetch interval: 15 minutes, 1 hour, 6 hours, 1 day.',
  ),
  title: text(
    ['update'],
    'update：源的新显示名称。feeds 里只能有一个源，不能配 categories / all。',
    "update: the feed's new display name. feeds must hold exactly one feed, without categories or all.",
  ),
  new_name: text(
    ['update'],
    'update：分类的新名字，不带 feeds 时用。已有同名分类，或者新名字是「未分类」，会被拒绝。',
    'update: the category\'s new name, used without feeds. Rejected when a category of that name exists, or when it is "未分类" or "Uncategorized".',
  ),
  delete_category: flag(
    ['update'],
    'update：true 删除 category 指定的分类，配 categories 可以一次删几个；里面的源变成未分类，仍然关注着。',
    'update: true deletes the category named by category, or several with categories; their feeds become uncategorized and stay followed.',
  ),
  status: oneOf(
    ['seen', 'deleted'],
    ['mark'],
    'mark：必传。seen 标已看，deleted 删除。',
    'mark: required. seen marks seen, deleted deletes.',
  ),
  items: texts(
    ['mark'],
    'mark：要改的条目短 ID，从 check_feeds 原样抄。',
    'mark: the item short IDs to change, copied unchanged from check_feeds.',
  ),
  period: text(
    ['mark'],
    'mark：配 feed / feeds、category / categories 或 all，只改这段时间到达的文章。写法同 check_feeds 的 period：today、yesterday、week、7d、YYYY-MM-DD..YYYY-MM-DD 或 YYYY-MM-DD HH:mm..YYYY-MM-DD HH:mm。',
    'mark: with feed / feeds, category / categories or all, only the articles that arrived in this range. The same forms as the period of check_feeds: today, yesterday, week, 7d, YYYY-MM-DD..YYYY-MM-DD or YYYY-MM-DD HH:mm..YYYY-MM-DD HH:mm.',
  ),
}

/**
 * The hints describe the tool as a whole and cannot vary by action, so the strongest action sets
 * them: `list` just reads, yet `readOnlyHint` is false because the other four write, and
 * `destructiveHint` is true because `unfollow` and `mark` with `deleted` remove articles.
 * `openWorldHint` fits `follow`, which takes website and RSS links. A repeated call may do more
 * than the first: marking a category seen again also covers articles that arrived in between.
 * `summary`, `rules` and `args` are shorthand properties, so renaming one of those constants means
 * writing its property out in full here.
 */
export const manageFeedsDefinition: ToolDefinition = {
  name: 'manage_feeds',
  summary,
  rules,
  args,
  annotations: {
    title: { zh: '管理订阅源', en: 'Manage feeds' },
    readOnlyHint: false,
    destructiveHint: true,
    idempotentHint: false,
    openWorldHint: true,
  },
}

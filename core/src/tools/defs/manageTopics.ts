// The description of `manage_topics` for the model.

import { RESULT_ROWS_MAX } from '../resultRows.ts'
import { actionArg, flag, oneOf, type ToolArgument, type ToolDefinition, text, texts } from './definition.ts'

/**
 * These strings are the values that the model passes, not labels, which is why they stay Chinese
 * in both languages. Both `status` of an entry in `new_topics` and the top-level `status` take
 * their choices from this array, so the two cannot drift apart. The prose does not read it: the
 * count of three, the default "待研究", the mapping of the user's wording and the English glosses are
 * typed out by hand in `summary` and `args`. A status added or renamed here has to be carried into
 * those texts, or the model is told one set and offered another.
 */
const STATUSES = ['待研究', '研究中', '阶段完成']

/**
 * The two languages share their numbering, but `en` has an extra paragraph that forbids
 * translating the statuses, a risk that the Chinese text does not have. Name matching gets
 * stricter with the harm a wrong hit would do: a unique part of a name is enough for `rename`,
 * `from_topic` needs whole words, and `delete` needs the full name. With Topics "睡眠" and "睡眠与记忆",
 * a request to delete "记忆" should thus match neither. Where `items` and `from_topic` meet in one
 * `move`, `items` wins, so the call does the smaller move. Backticks inside these literals must
 * stay escaped.
 */
const summary = {
  zh: `管理主题：新建、删除、修改（改状态、改名、在主题之间挪原文和总结），会真的改用户的数据。看主题用 \`browse_topics\`；新建、修改、删除页面用 \`edit_page\`；看订阅内容用 \`check_feeds\`。

1. 总的做法
   1. 新建、修改、删除时，把用户说的主题名直接填进 \`topic\`，不用先用 \`browse_topics\` 查。名字会模糊匹配；没匹配上会返回候选，这时才拿候选去问用户。只认完整的名字或名字里唯一的一段；\`from_topic\` 和要挪的东西更严：这一段得是用空格隔开的完整的词；要删除的主题只认完整的名字。
   2. 用户点名的操作直接做，不要先问「确认吗」，做完再汇报结果。每次写入都提交到知识库目录的 git 历史，改错了用户可以用 git 找回。
   3. 只在缺信息时才问：哪个主题、哪几份，或者名字没匹配上。
2. \`action\` 必传，五选一
   1. \`create\`：新建主题。必传 \`name\` 和 \`intro\`。
      1. \`intro\` 用一到三句话写研究什么问题、关注什么。用户给了就直接建；没给就照名字写一句，把名字和简介给用户看，确认后再建。
      2. \`status\` 是初始状态，默认「待研究」。
      3. \`items\` 在同一次调用里把这些东西收进新主题，不用再单独 \`move\`。
      4. 一次建几个：用 \`new_topics\`，每一项带名字、简介和可选的状态，只调一次，不要一个主题调一次；这时不收 \`items\`，先建好再分别 \`move\`。
   2. \`rename\`：改名。必传 \`topic\` 和 \`new_name\`。
      1. 直接改。别的页面里指向这个主题的链接和归属会一起改掉，结果里有改了多少处；没能改写的页面列在 \`pages_not_updated\` 里。
      2. 新名字已被别的主题占用会被拒绝，如实告诉用户。
   3. \`set_status\`：改状态。必传 \`status\`，加上 \`topic\`（一个主题）或 \`topics\`（几个主题，一次改成同一个状态）。
      1. 状态只有三种：「待研究」「研究中」「阶段完成」。
      2. 照这样对应用户的说法，对得上就直接改，对不上才问：「研究结束」「完成」「做完了」「归档」是「阶段完成」；「开始研究」「在看」「激活」是「研究中」；「先放着」「以后再看」是「待研究」。
   4. \`delete\`：删除主题。\`topic\` 删一个，\`topics\` 一次删几个。
      1. 用户说删就直接删，不用确认。
      2. 删掉的是主题本身，和只属于它的总结、概念、实体。原文不删，全部回到未归类；挂在原文上的摘录跟着原文，不受影响。别的页面里指向这个主题的链接会失效。
      3. 结果里有影响面：删了几篇总结、概念、实体，几份原文回到了未归类；告诉用户这些，以及对它的引用已经失效。几个主题各有各的结果，逐个向用户说清。
   5. \`move\`：管理主题里的原文、总结、概念页和实体页。必传 \`topic\` 和 \`items\`。这也是你往库里收东西的唯一入口：订阅条目、网页链接、本机文件都从这里进主题。
      1. 一份原文、一篇总结只属于一个主题，\`move\` 是真的挪：放进新主题就离开了原来的。别的主题要用它，就在正文里引用；引用不是归属。
      2. 把原文挪出主题又不指定新主题：\`topic\` 传「未归类」。总结一定属于某个主题，不能挪到未归类；不要的总结用 \`edit_page\` 删。
      3. 目标主题不存在时不会自动新建，结果里会给相近的候选。用户确认要新建，再带 \`new_topic\` 为 true 和 \`intro\` 调一次。
      4. 收录订阅条目：先从 \`check_feeds\` 拿到它的短 ID，再填进 \`items\`。
      5. 整个主题一起挪：用 \`from_topic\`（主题名或「未归类」）代替逐条的 \`items\`，把它下面的原文全部挪到 \`topic\`（同时列在别的主题里的原文不动）。「把 A 的原文都挪到 B」「把未归类的都放进 B」只调一次，不要先列清单再一条条挪。\`with_pages\` 为 true 时连总结、概念、实体一起挪，等于合并主题，这时目标不能是「未归类」。和 \`items\` 一起传时只挪 \`items\`。\`from_topic\` 指的主题之后不会被删；结果里会说它是不是空了，要删再用 \`delete\`。
3. 调用示例
   1. 新建主题并收两份进去：\`{"action":"create","name":"睡眠与记忆","intro":"研究睡眠怎样巩固记忆，不关注失眠的治疗。","items":["梦的实验室","b_3f9a1c"]}\`
   2. 改名：\`{"action":"rename","topic":"睡眠","new_name":"睡眠与记忆"}\`
   3. 几个主题改成同一个状态：\`{"action":"set_status","topics":["睡眠与记忆","活字印刷"],"status":"阶段完成"}\`
   4. 删几个：\`{"action":"delete","topics":["潮汐","活字印刷"]}\`
   5. 建几个：\`{"action":"create","new_topics":[{"name":"潮汐","intro":"潮汐表是怎么算出来的。"},{"name":"活字印刷","intro":"木活字的制作与排检。"}]}\`
   6. 把一篇总结挪到别的主题：\`{"action":"move","topic":"睡眠与记忆","items":["午睡的作用"]}\`
   7. 把一份原文挪出主题：\`{"action":"move","topic":"未归类","items":["梦的实验室"]}\`
   8. 把未归类的原文全部收进一个主题：\`{"action":"move","from_topic":"未归类","topic":"睡眠与记忆"}\`
   9. 合并主题，原文连同总结、概念、实体：\`{"action":"move","from_topic":"做梦","topic":"睡眠与记忆","with_pages":true}\``,
  en: `Manage Topics: create, delete and change them (their status, their name, and the moving of Sources and summaries between Topics). It really writes the user's data. Viewing Topics belongs to \`browse_topics\`; creating, editing and deleting pages to \`edit_page\`; looking at subscription content to \`check_feeds\`.

**Topic statuses are fixed Chinese values**: pass them exactly as written and never translate them: "待研究" (To research), "研究中" (In progress), "阶段完成" (Done for now).

1. General approach
   1. To create, change or delete, put the Topic name that the user said straight into \`topic\`, without checking it with \`browse_topics\` first. The name is fuzzy-matched; a miss returns candidates, and only then do you ask the user, with those candidates. Only a whole name or a unique part of it matches; for \`from_topic\` and the things to move, that part must be whole words with blanks around them; a Topic to delete needs its whole name.
   2. Do what the user named at once, without first asking "are you sure?", and report the result afterwards. Every write is committed to the wiki folder's git history, from which the user can get earlier text back with git.
   3. Ask only when information is missing: which Topic, which items, or a name that matched nothing.
2. \`action\` is required, one of five
   1. \`create\`: make a Topic. \`name\` and \`intro\` are required.
      1. \`intro\` is one to three sentences on the question studied and the focus. When the user gave one, create the Topic at once; otherwise write one sentence from the name, show name and intro to the user, and create it after they confirm.
      2. \`status\` sets the starting status; the default is "待研究".
      3. \`items\` files these items into the new Topic in the same call, with no separate \`move\` afterwards.
      4. Several Topics at once: \`new_topics\`, each entry with name, intro and optional status, all in one call instead of one call per Topic. \`items\` is not accepted then: create first, then \`move\` into each.
   2. \`rename\`: rename a Topic. \`topic\` and \`new_name\` are required.
      1. Done at once. The links and memberships in other pages that point to the Topic are rewritten too, and the result says how many places changed; pages that could not be rewritten are listed in \`pages_not_updated\`.
      2. A new name that another Topic has is rejected; tell the user so plainly.
   3. \`set_status\`: change the status. \`status\` is required, with \`topic\` (one Topic) or \`topics\` (several, all set to the same status in one call).
      1. There are exactly three statuses: "待研究", "研究中", "阶段完成".
      2. Map the user's wording as follows; change the status at once when it maps, and ask only when it does not. "finished research", "done", "completed", "archive" mean "阶段完成"; "start researching", "reading it now", "activate" mean "研究中"; "put it aside", "look later" mean "待研究".
   4. \`delete\`: delete Topics, named by \`topic\` (one) or \`topics\` (several, in one call).
      1. Delete at once when the user says so, without confirmation.
      2. What goes is the Topic itself and the summaries, concepts and entities that belong to it alone. Its Sources are not deleted: they all return to Unsorted, and excerpts attached to a Source stay with it untouched. Links from other pages to the deleted Topic stop working.
      3. The result reports the impact: how many summaries, concepts and entities were deleted, and how many Sources went back to Unsorted. Tell the user that, and that the references to the Topic are gone. With several Topics each gets its own result; report each one.
   5. \`move\`: manage the Sources, summaries, concept and entity pages of a Topic. \`topic\` and \`items\` are required. It is also your only way to take things in: feed items, web links and local files all enter a Topic through it.
      1. A Source or a summary belongs to exactly one Topic, and \`move\` really moves: filing it into a new Topic takes it out of the old one. Another Topic that wants to use it cites it in its body; a citation is not membership.
      2. To take a Source out of its Topic without naming a new one, \`topic\` is "未归类" (it means Unsorted; pass this literal value). A summary always belongs to a Topic and cannot be moved to Unsorted; delete an unwanted summary with \`edit_page\`.
      3. A target Topic that does not exist is not created automatically; the result offers close candidates. When the user confirms a new Topic, call again with \`new_topic\` true and an \`intro\`.
      4. To file a feed item, first get its short ID from \`check_feeds\`, then pass it in \`items\`.
      5. A whole Topic at once: \`from_topic\` (a Topic name or "未归类") instead of item-by-item \`items\` moves every Source under it to \`topic\` (one that another Topic lists too stays). "Move all of A's Sources to B" or "put everything unsorted into B" is one call, never a listing followed by moves one at a time. \`with_pages\` true also moves its summaries, concepts and entities, which merges the Topics; the target may not be "未归类" then. Together with \`items\` only these move. The Topic named by \`from_topic\` is not deleted afterwards; the result says whether it is now empty, and you use \`delete\` if it is to go.
3. Example calls
   1. Create a Topic and file two items: \`{"action":"create","name":"睡眠与记忆","intro":"研究睡眠怎样巩固记忆，不关注失眠的治疗。","items":["梦的实验室","b_3f9a1c"]}\`
   2. Rename: \`{"action":"rename","topic":"睡眠","new_name":"睡眠与记忆"}\`
   3. One status for several Topics: \`{"action":"set_status","topics":["睡眠与记忆","活字印刷"],"status":"阶段完成"}\`
   4. Delete several: \`{"action":"delete","topics":["潮汐","活字印刷"]}\`
   5. Create several: \`{"action":"create","new_topics":[{"name":"潮汐","intro":"潮汐表是怎么算出来的。"},{"name":"活字印刷","intro":"木活字的制作与排检。"}]}\`
   6. Move a summary to another Topic: \`{"action":"move","topic":"睡眠与记忆","items":["午睡的作用"]}\`
   7. Take a Source out of its Topic: \`{"action":"move","topic":"未归类","items":["梦的实验室"]}\`
   8. File every Unsorted Source into a Topic: \`{"action":"move","from_topic":"未归类","topic":"睡眠与记忆"}\`
   9. Merge Topics: Sources with summaries, concepts and entities: \`{"action":"move","from_topic":"做梦","topic":"睡眠与记忆","with_pages":true}\``,
}

/**
 * The row limit is inserted from `RESULT_ROWS_MAX` when the module loads, so the number told to
 * the model follows the constant; do not type it in. With a limit of 20 and 30 items of which the
 * last two failed, the text promises 22 lines: the first 20 and both failures. Ignored arguments
 * go unmentioned here, unlike in `manage_feeds`, where the result names them. The refusal applies
 * to `delete` and to a `move` with `from_topic` alone: `delete` with `status` is refused, since
 * `status` does not list `delete` among its actions.
 */
const rules = {
  zh: `**move 的结果**：逐条处理，允许部分失败，不会整批回滚。结果里一条一行：输入、结果、标题、短 ID、现在在哪个主题。超过 ${RESULT_ROWS_MAX} 行时只列前 ${RESULT_ROWS_MAX} 行和全部失败的，成功、失败的数量在 \`summary\` 里。结果有五种：「已导入」「已存在」（只改了归属）「还没有转写出文字」「后台处理中」「失败」（带原因）。导入过的链接不会再导一遍：会认出已有的那份，只改归属。视频、播客还没有转写出文字时，不要原地等，告诉用户在「资料」里能看到转写进展，也能开始转写。

**匹配与报错**：所选 action 用不上的参数会被直接忽略，结果里不会提；但 \`delete\` 和只传 \`from_topic\` 的 \`move\` 带了用不上的参数会被拒绝，什么都不改。缺必传参数会被拒绝，并告诉你要补什么。`,
  en: `**move results**: items are processed one by one; partial failure is allowed and nothing is rolled back as a batch. The result has one line per item: input, outcome, title, short ID, and the Topic it is in now. Beyond ${RESULT_ROWS_MAX} lines only the first ${RESULT_ROWS_MAX} and every failed one are listed, and the success and failure counts stand in \`summary\`. There are five outcomes: imported; already in library (only its Topic changed); no transcript yet; processing in background; failed (with the reason). A link imported before is not imported again: the existing copy is recognized and only its Topic changes. When a video or podcast has no transcript yet, do not wait for it; tell the user that "Sources" shows how its transcription stands, and lets them start it.

**Matching and errors**: arguments that the chosen action does not use are ignored, and the result does not mention them, but a \`delete\`, or a \`move\` of a whole Topic, that has any is refused and changes nothing; a missing required argument is rejected with what to add.`,
}

/**
 * `new_topics` is written out as an object because its entries are objects with fields and a
 * `required` list of their own; its `actions` key holds what the helpers take as their list of
 * actions. Its `name` and `intro` are separate from the top-level ones, which serve a `create` of
 * one Topic. Some needs depend on another argument and are told in the descriptions: `intro` is
 * required in `move` once `new_topic` is true, and `items` is required there unless `from_topic`
 * is given. `topic` takes "未归类" in `move` to mean no Topic, which is why `name` may not be that
 * word.
 */
const args: Record<string, ToolArgument> = {
  action: actionArg(
    ['create', 'rename', 'set_status', 'delete', 'move'],
    '必传。create：新建主题；rename：改名；set_status：改状态；delete：删除；move：管理主题里的原文和总结。',
    'Required. create: create a Topic; rename: rename it; set_status: change its status; delete: delete it; move: manage the Sources and summaries in a Topic.',
  ),
  name: text(
    ['create'],
    'create：必传，新主题的名字。不能含文件名里不合法的字符，也不能叫「未归类」。',
    'create: required; the new Topic\'s name. It may not contain characters that are illegal in file names, nor be "未归类" or "Unsorted".',
  ),
  intro: text(
    ['create', 'move'],
    'create：必传；move：new_topic 为 true 时必传。一到三句话，写这个主题研究什么问题、关注什么。用户没给就照名字写一句，先让用户确认。',
    'create: required; move: required when new_topic is true. One to three sentences on the question that the Topic studies and what it focuses on. When the user gave none, write one from the name and have the user confirm it first.',
  ),
  topic: text(
    ['rename', 'set_status', 'delete', 'move'],
    '目标主题，只能一个；照用户说的传，模糊匹配，没匹配上会返回候选。rename、move：必传；set_status、delete：只改一个主题时用。move 时传「未归类」是把原文挪出主题（总结不能挪到那里）。',
    'The target Topic, exactly one; the name as the user said it, fuzzy-matched, with candidates on no match. rename, move: required; set_status, delete: for one Topic. For move, "未归类" (it means Unsorted; pass this literal value) takes Sources out of their Topic (summaries cannot go there).',
  ),
  topics: texts(
    ['set_status', 'delete'],
    'set_status、delete：一次处理几个主题。每个名字各自模糊匹配，各有各的结果，一个没匹配上不影响别的。',
    'set_status, delete: several Topics at once. Each name is fuzzy-matched on its own and gets its own result; one that does not match does not affect the others.',
  ),
  new_topics: {
    type: 'array',
    items: {
      type: 'object',
      properties: {
        name: {
          type: 'string',
          description: {
            zh: '新主题的名字。',
            en: "The new Topic's name.",
          },
        },
        intro: {
          type: 'string',
          description: {
            zh: '一到三句话的简介。',
            en: 'An intro of one to three sentences.',
          },
        },
        status: {
          type: 'string',
          enum: STATUSES,
          description: {
            zh: '可选，默认「待研究」。',
            en: 'Optional, default "待研究" (To research). Pass the Chinese value exactly.',
          },
        },
      },
      required: ['name', 'intro'],
    },
    description: {
      zh: 'create：一次建几个主题，一个主题一项，各带名字和简介。不能和 items 一起用。',
      en: 'create: several Topics at once, one object each, with its name and intro. items is not accepted together with it.',
    },
    actions: ['create'],
  },
  new_name: text(
    ['rename'],
    'rename：必传，新名字。已有同名主题会被拒绝。',
    'rename: required; the new name. Rejected when a Topic of that name exists.',
  ),
  status: oneOf(
    STATUSES,
    ['create', 'set_status', 'move'],
    'set_status：必传；create：可选，默认「待研究」。',
    'set_status: required; create: optional, default "待研究". Pass the Chinese value exactly: "待研究" (To research), "研究中" (In progress), "阶段完成" (Done for now).',
  ),
  items: texts(
    ['create', 'move'],
    '要放进主题的东西，可以混着传：原文标题或短 ID，总结、概念、实体的标题，订阅条目短 ID，网页链接，本机文件的完整路径。move：没有 from_topic 时必传；create：可选。',
    'What to put into the Topic, mixed freely: Source titles or short IDs; summary, concept and entity page titles; feed item short IDs; web links; full paths of local files. move: required unless from_topic is given; create: optional.',
  ),
  new_topic: flag(
    ['move'],
    'move：没有名字完全一致的主题时新建它，默认 false。用户确认之后才传 true，同时带 intro。',
    'move: create the target Topic when none has exactly this name; default false. true only after the user confirmed, together with intro.',
  ),
  from_topic: text(
    ['move'],
    'move：可选，把这个主题（或「未归类」）下的原文一次全部挪到 topic。和 items 一起传时只挪 items。不能和 topic 相同。',
    'move: optional; moves every Source under this Topic (or under "未归类") to topic in one call. Together with items only these move. Must differ from topic.',
  ),
  with_pages: flag(
    ['move'],
    'move：配 from_topic 用，默认 false。true 时连那个主题的总结、概念、实体一起挪，等于合并两个主题；这时目标不能是「未归类」。',
    'move: with from_topic; default false. true also moves that Topic\'s summaries, concepts and entities, which merges the two Topics; the target may not be "未归类" then.',
  ),
}

/**
 * The constants above are private to this module, and this export is what joins them, so the same
 * names in the definition of `manage_feeds` do not clash. The type checks the shape but not
 * whether the prose agrees with `args`. `destructiveHint` is true on account of `delete`, even
 * though Sources survive it and writes go into git history, because summaries, concepts and
 * entities do go. `openWorldHint` fits `move`, which takes web links. The text of `manage_feeds`
 * sends the model to `manage_topics` and its `move` by name, so renaming either means changing
 * that text as well.
 */
export const manageTopicsDefinition: ToolDefinition = {
  name: 'manage_topics',
  summary,
  rules,
  args,
  annotations: {
    title: { zh: '管理主题', en: 'Manage topics' },
    readOnlyHint: false,
    destructiveHint: true,
    idempotentHint: false,
    openWorldHint: true,
  },
}

// The description of `get_app_context` for the model.

import { SELECTION_MAX_CHARS } from '../appContext.ts'
import type { ToolDefinition } from './definition.ts'

/**
 * The field list also tells the model where a value goes next, so it depends on argument names of
 * other tools: renaming `item` or `digest` in `check_feeds` would make this text wrong without a
 * type error. The selection limit comes from its constant and follows a change there. The `{}` at
 * the end is needed even though there is nothing to pass, because the catalogue test demands at
 * least one example from each tool; it fits, having no members and no required names.
 */
const summary = {
  zh: `看用户此刻在 app 里看什么：只给现场，不给内容，只读。没有参数，也没有 action，直接调用。读原文和页面用 \`browse_topics\`，读订阅文章和信息速递用 \`check_feeds\`。

1. 返回的字段（判断不了的字段不返回，不会猜一个填上）
   1. \`view\`：用户在哪个界面，比如主题主页、阅读器、订阅、信息速递。
   2. \`topic\`：哪个主题。
   3. \`book\`：哪份原文，带短 ID。
   4. \`page\`：哪张页面，带类型和路径。
   5. \`feed_item\`：哪篇订阅文章，带短 ID。
   6. \`digest\`：正在看的那份速递的日期。
   7. \`selection\`：选中的文字，最多 ${SELECTION_MAX_CHARS} 字。
   8. \`open_tabs\`：开着的标签页。
   9. \`ui_language\`、\`captured_at\`：界面语言和取现场的时间。
2. 什么时候调
   1. 用户说「这篇」「这里」「当前」「我选中的」「我在读的」，又没说是哪一个：先调本工具，再决定读什么。不要猜，也不要拿上一次读过的那篇顶替。
   2. 用户问自己在哪：「我在看哪个主题」「我开着哪些标签页」。
   3. 用户每次这样说都重新调一次：他可能已经换了地方，对话里更早的结果作不得数。用不上现场的问题不要调。
3. 结果怎么用
   1. \`book\` 的短 ID、\`page\` 的路径，原样填进 \`browse_topics\` \`read\` 的 \`title\`。
   2. \`feed_item\` 的短 ID 填进 \`check_feeds\` \`read\` 的 \`item\`；\`digest\` 填进 \`check_feeds\` \`read\` 的 \`digest\`。
   3. 有 \`selection\` 时以选中的文字为准：解释、改写都针对这一段。
4. 不做什么
   1. 只读：不操作 app，不切换界面，不打开标签页，也不读内容。
5. 调用示例
   1. 看现场：\`{}\``,
  en: `See what the user is looking at in the app right now: the situation only, never the content. It only reads. It has no parameters and no action; simply call it. Reading sources and pages belongs to \`browse_topics\`; reading feed items and briefings belongs to \`check_feeds\`.

1. Fields returned (one that cannot be determined is left out, never guessed)
   1. \`view\`: which screen the user is on, such as a topic's home, the reader, the feeds or the briefing.
   2. \`topic\`: which topic.
   3. \`book\`: which source, with its short ID.
   4. \`page\`: which page, with its kind and its path.
   5. \`feed_item\`: which feed item, with its short ID.
   6. \`digest\`: the date of the briefing being viewed.
   7. \`selection\`: the selected text, at most ${SELECTION_MAX_CHARS} characters.
   8. \`open_tabs\`: the open tabs.
   9. \`ui_language\`, \`captured_at\`: the interface language and the time of capture.
2. When to call it
   1. The user says "this one", "here", "the current", "what I selected" or "what I am reading" without saying which: call this first, then decide what to read. Do not guess, and do not substitute the item you read last.
   2. The user asks where they are: "which topic am I looking at", "which tabs do I have open".
   3. Call it anew each time the user says so: they may have moved on, and an earlier result of the conversation no longer counts. Do not call it for questions that do not depend on it.
3. How to use the answer
   1. The short ID of \`book\` or the path of \`page\` goes unchanged into \`title\` of \`browse_topics\` \`read\`.
   2. The short ID of \`feed_item\` goes into \`item\` of \`check_feeds\` \`read\`; \`digest\` goes into \`digest\` of \`check_feeds\` \`read\`.
   3. When there is a \`selection\`, the selected text governs: explain or rewrite that passage.
4. What it does not do
   1. It only reads: it does not operate the app, switch screens or open tabs, and it reads no content.
5. Example call
   1. See the situation: \`{}\``,
}

/**
 * Covers the two cases in which the fields listed in the summary do not answer the question: a
 * closed app, which reports no view, topic or page, and a capture that is hours old. In the first
 * the model has to ask, in the second it names the item it relied on, so a wrong guess about "this
 * one" becomes visible to the user. The text follows the summary after a blank line.
 */
const rules = {
  zh: `**app 没开时**：只返回 \`app_running\` 为 false、取现场的时间和一句说明。没有现场可看，就直接问用户指的是哪一篇、哪个主题，不要自己搜一个来补。

**提一句时间**：用户可能在手机或网页上聊天，app 里的现场也许是几小时前的。用到结果时，在回答里说明是「按 app 里当前打开的 X」；\`captured_at\` 离现在很久时也说一声，方便用户纠正。`,
  en: `**When the app is closed**: the answer carries only \`app_running\` false, the capture time and a one-sentence note. With no situation to look at, ask the user directly which item or topic they mean; do not search for one to fill the gap.

**Mention the time**: the user may be chatting from a phone or the web, so the situation in the app may be hours old. When you use the result, say that your answer is "based on X currently open in the app", X naming the item; when \`captured_at\` lies long in the past say that too, so that the user can correct you.`,
}

/**
 * With no `action` among the arguments, `tableIn` leaves out `required`, and the schema is an
 * object with empty `properties`. For the same reason `argsOf` returns an empty list whatever the
 * action, and the test that compares actions passes over this tool. The hints differ from those of
 * `check_feeds` because this call changes no status and fetches nothing from outside.
 */
export const getAppContextDefinition: ToolDefinition = {
  name: 'get_app_context',
  summary,
  rules,
  args: {},
  annotations: {
    title: { zh: '看 app 现场', en: 'See app context' },
    readOnlyHint: true,
    destructiveHint: false,
    idempotentHint: true,
    openWorldHint: false,
  },
}

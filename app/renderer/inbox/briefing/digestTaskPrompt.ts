// What the user pastes into the daily task of an outside assistant. It is Chinese whatever the interface's language.
// It has to lead to a text that the briefing's writer accepts, so the fixed wording comes from there.

import { DIGEST_WORDING, WATCH_MAX } from '@quillmere/core/tools/briefing/digest.ts'

const { watchHeading, restHeading, emptyText, watchReasons, conflict } = DIGEST_WORDING.zh

export const DIGEST_TASK_PROMPT = [
  '你是我的订阅的每日编辑。请用 Quillmere 的工具写今天的速递，全程不要向我提问，按下面八步做：',
  '',
  '1. 取素材。调用 check_feeds(action="read", digest="今天的日期，写成 YYYY-MM-DD")，得到素材的时间范围 material.period、条数 material.item_count 和上一份速递的要点 previous。如果 edited_by_user 是 true，说明我已经改过今天的速递：到此为止，不要写。否则调用 check_feeds(action="list", period="照抄 material.period", offset=0) 列出要写的条目，不传 status；有 next_offset 就把它填进 offset 接着列，已忽略的条目不写。再调用 browse_topics(action="list") 看我的研究主题和主题介绍，靠它判断每一条和哪个主题有关。',
  '2. 开头用两三句话写今天最重要的事，不加标题。',
  `3. 每个订阅分类写一节，二级标题照抄分类名，不用别的级别的标题。有关的研究主题在句子里写成 [[主题名]]；不是研究主题的名字不要加双方括号。某一条可能和该主题已有的总结矛盾时，先用 browse_topics(action="list", topic="主题名") 找到那篇总结，用 browse_topics(action="read", title="总结名") 读过，确认说法不同，才在句末写「${conflict('总结名')}」。有矛盾的节排在前面。要读全文，调用 check_feeds(action="read", item="条目短ID", mark_seen=false)。上一份速递说过的不再重复。`,
  `4. 写一节「${watchHeading}」：从未分类的条目、和任何研究主题都无关的条目里，挑最多 ${WATCH_MAX} 条真正值得留意的，写成列表。每条句末写且只写一个理由，用全角括号，三选一：${watchReasons.join('、')}，其中的「研究主题」换成真实的主题名。理由成立才选；一条都没有，就不写这一节。`,
  `5. 写一节「${restHeading}」：一句话带过剩下的条目，不用列表。`,
  '6. 每一段（包括开头）、每一条都带出处角标 [[feed:条目短ID]]，短 ID 照抄 check_feeds 给的 item。全文 300 字左右，最多 500 字；和研究主题有关的、说法不同的先写，不重要的不写。',
  '7. 调用 edit_page(action="create", kind="速递", body="Markdown 正文") 写入。不传 date 就是今天；正文不带页头和一级标题。工具拒绝时，照它说的改好正文，整篇再写一次。',
  `8. 如果 material.item_count 是 0，跳过第 2 到 6 步，正文只写一句「${emptyText}」。`,
].join('\r\n')

/*
 * Holds the texts around the daily briefing: its tab and calendar, the archive of past issues, the
 * page of a single day and the steps for setting up the scheduled task. Dates and times are the
 * only parameters, and they arrive as finished strings, because the texts do no formatting of
 * their own. The caller must therefore format them in the language of the interface before asking
 * for the text. All entries are plain pairs without plural forms, so each becomes one key in each
 * language's table.
 */
import type { Texts } from '../text.ts'

/**
 * The place of a parameter and the spacing around it belong to the text: with "May 3" `tab` gives
 * "May 3 Briefing", and with "5月3日" it gives "5月3日速递", without a space. Joining the parts in a
 * screen would lose this. The two `generatedAt` texts are alike in Chinese but not in English: the
 * archive says "Generated {{time}}", the document "Generated at {{time}}", so a time that brings
 * its own "at" fits just the first. English "Open" under `opened` names a state, not a command.
 * The 08:00 in `step3Body` is mere advice to the reader and sets no schedule.
 */
export default {
  tab: { zh: '{{date}}速递', en: '{{date}} Briefing' },
  dateNav: {
    title: { zh: '{{date}}速递', en: '{{date}} Briefing' },
  },
  calendar: {
    open: { zh: '往期速递', en: 'Past briefings' },
    pick: { zh: '选择日期', en: 'Pick a date' },
    hint: {
      zh: '灰色的日期没有速递；带点的那天已在标签里打开。',
      en: 'Grayed-out days have no briefing; a dot means that day is already open in a tab.',
    },
    recent: { zh: '最近', en: 'Recent' },
    today: { zh: '今天', en: 'Today' },
    opened: { zh: '已打开', en: 'Open' },
  },
  archive: {
    title: { zh: '每日速递', en: 'Daily briefing' },
    intro: {
      zh: '每天早上，Claude 读完你的订阅，写成一期。点一期，在标签里打开。',
      en: 'Every morning Claude reads your feeds and writes one issue. Click an issue to open it in a tab.',
    },
    today: { zh: '今天', en: 'Today' },
    generatedAt: { zh: '{{time}}生成', en: 'Generated {{time}}' },
    open: { zh: '打开这一期', en: 'Open this issue' },
    thisWeek: { zh: '本周', en: 'This week' },
    lastWeek: { zh: '上周', en: 'Last week' },
    earlier: { zh: '更早', en: 'Earlier' },
    showEarlier: { zh: '显示更早的速递', en: 'Show earlier briefings' },
    opened: { zh: '已打开', en: 'Open' },
  },
  document: {
    loading: { zh: '读取中…', en: 'Loading…' },
    neverGenerated: { zh: '每天自动把订阅更新写成一份速递', en: 'Summarize your feed updates automatically every day' },
    enable: { zh: '开启', en: 'Turn on' },
    todayNotYet: { zh: '今天的速递还没生成', en: "Today's briefing hasn't been generated yet" },
    viewDate: { zh: '看{{date}}的速递', en: 'View the {{date}} briefing' },
    noneThatDay: { zh: '这一天没有生成速递', en: 'No briefing was generated on this day' },
    saving: { zh: '保存中…', en: 'Saving…' },
    saveFailed: { zh: '保存失败', en: "Couldn't save" },
    edited: { zh: '已编辑', en: 'Edited' },
    saved: { zh: '已保存', en: 'Saved' },
    metaLabel: { zh: '速递', en: 'Briefing' },
    generatedAt: { zh: '{{time}}生成', en: 'Generated at {{time}}' },
    newerItems: {
      zh: '之后又有新内容，会写进下一期。',
      en: "New updates have arrived since. They'll be included next time.",
    },
    showItems: { zh: '看这一天的条目', en: "View this day's items" },
  },
  onboarding: {
    copyFailed: { zh: '复制失败，请重试', en: "Couldn't copy. Try again." },
    title: { zh: '开启每日速递', en: 'Turn on Briefing' },
    description: {
      zh: 'Claude 每天读你的订阅更新，对照你的研究主题写一份速递，放在这里。',
      en: 'Every day, Claude reads your feed updates, writes a briefing based on your research topics, and puts it here.',
    },
    step1Title: { zh: '连接 Claude', en: 'Connect Claude' },
    step1Body: {
      zh: '在 Claude 桌面版装好 Quillmere 扩展（.mcpb 安装包，步骤见《MCP 桥安装指南》）。已经装好就跳过。',
      en: "Install the Quillmere extension in Claude Desktop (the .mcpb package; see the MCP bridge setup guide). Skip this if it's already installed.",
    },
    step2Title: { zh: '复制任务说明', en: 'Copy task instructions' },
    copied: { zh: '已复制', en: 'Copied' },
    step3Title: { zh: '新建定时任务', en: 'Create a scheduled task' },
    step3Body: {
      zh: '在 Claude 桌面版新建一个每天运行的任务，把任务说明粘贴进去。建议定在 08:00。',
      en: 'In Claude Desktop, create a task that runs every day and paste in the instructions. 08:00 is a good time.',
    },
    footnote: {
      zh: '定时任务运行时电脑要开着、Claude 要在运行；Quillmere 开着时数据最新，没开时速递只覆盖到上次拉取。',
      en: 'Your computer must be on and Claude running when the task runs. Data is freshest when Quillmere is open; otherwise the briefing only covers up to the last fetch.',
    },
    gotIt: { zh: '知道了', en: 'Got it' },
  },
  workspace: {
    source: { zh: '原文', en: 'Source' },
  },
} as const satisfies Texts

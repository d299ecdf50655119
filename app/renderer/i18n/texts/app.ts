/*
 * Holds the window-level texts in Chinese and English, among them the first-run hints about API
 * keys, the update dialog, the error pages and the top bar. It is a tree of groups whose leaves
 * are zh/en pairs, the shape that toResource in resources.ts walks to build one table for each
 * language. A caller reaches a text by its path of keys, so renaming or moving a key changes what
 * callers must ask for. No text here has a plural form, so the keys enter the tables without a
 * suffix.
 */
import type { Texts } from '../text.ts'

/**
 * `as const` keeps each string as a literal type, from which the translation library reads the
 * parameters, while `satisfies` demands both languages without widening the literals. Parameter
 * checks follow the English side, so a placeholder must have the same name in both:
 * update.downloadingProgress with downloaded 3 and total 12 gives "Downloading 3 / 12 MB". The
 * unit stands in the text, so callers pass plain megabytes. Values are inserted unescaped, which
 * suits plain text. Esc is spelled out because withSystemKeys replaces just ⌘, ⇧ and ⌫. The group
 * `common` here is separate from the texts in common.ts, so a change to `cancel` needs both
 * places.
 */
export default {
  closedLibrary: {
    diskFull: {
      zh: '磁盘已满，资料库打不开。内容都还在：请先腾出一些空间。',
      en: "The disk is full, so your library can't be opened. Nothing is lost: free some space.",
    },
    other: {
      zh: '资料库打不开，你的内容暂时显示不了。',
      en: "Your library can't be opened, so nothing of it is shown.",
    },
    retry: { zh: '重新打开', en: 'Open again' },
  },
  frozenPage: {
    zh: '刚才打开的页面没有响应，窗口已重新打开。',
    en: 'The page that was open did not respond, so the window was opened anew.',
  },
  unsavedLeaveConfirm: { zh: '有未保存的修改，确定离开吗？', en: 'You have unsaved changes. Leave anyway?' },
  transcriptNotReady: { zh: '转写完成后即可阅读', en: 'You can read this once transcription finishes.' },
  sourceMissing: { zh: '这份原文不在资料库中', en: "This source isn't in your library" },
  notices: { zh: '通知', en: 'Notices' },
  common: {
    ok: { zh: '确定', en: 'OK' },
    cancel: { zh: '取消', en: 'Cancel' },
  },
  errorBoundary: {
    title: { zh: '应用出错了', en: 'Something went wrong' },
    description: {
      zh: '遇到了未预期的问题，请尝试重新加载',
      en: 'The app ran into an unexpected problem. Try reloading.',
    },
    reload: { zh: '重新加载', en: 'Reload' },
  },
  topBar: {
    topics: { zh: '主题', en: 'Topics' },
    workspace: { zh: '工作台', en: 'Workspace' },
    sources: { zh: '资料', en: 'Sources' },
    reading: { zh: '阅读', en: 'Reading' },
    exitFocus: { zh: '退出整屏阅读', en: 'Exit focus mode' },
    exitFocusTitle: { zh: '退出整屏阅读（Esc）', en: 'Exit focus mode (Esc)' },
    escExit: { zh: 'Esc 退出', en: 'Esc to exit' },
  },
  breadcrumb: {
    back: { zh: '返回', en: 'Back' },
  },
  onboarding: {
    title: { zh: '先填两把 key', en: 'Add two API keys first' },
    description: {
      zh: 'Quillmere不带账号，AI 功能用你自己的 API key，费用直接付给服务商。',
      en: 'Quillmere has no accounts. AI features use your own API keys, and you pay the providers directly.',
    },
    required: { zh: '必填', en: 'Required' },
    optional: { zh: '可选', en: 'Optional' },
    later: { zh: '稍后', en: 'Later' },
    goToSettings: { zh: '去设置', en: 'Go to Settings' },
    providers: {
      deepseek: {
        label: { zh: 'DeepSeek', en: 'DeepSeek' },
        desc: { zh: '对话、翻译、wiki 提炼', en: 'Chat, translation, wiki extraction' },
      },
      siliconflow: {
        label: { zh: '硅基流动', en: 'SiliconFlow' },
        desc: { zh: '向量检索与精排', en: 'Vector search and reranking' },
      },
      dashscope: {
        label: { zh: '阿里云百炼', en: 'Alibaba Cloud Model Studio' },
        desc: { zh: '音频/视频转写', en: 'Audio/video transcription' },
      },
      tavily: {
        label: { zh: 'Tavily', en: 'Tavily' },
        desc: { zh: '网页搜索与网页正文提取', en: 'Web search and page content extraction' },
      },
      bocha: {
        label: { zh: '博查', en: 'Bocha' },
        desc: { zh: '网页搜索，中文结果更好', en: 'Web search, better for Chinese results' },
      },
    },
  },
  resize: {
    relayout: { zh: '正在重新排版…', en: 'Reflowing…' },
  },
  update: {
    title: { zh: '发现新版本 {{version}}', en: 'New version available {{version}}' },
    defaultBody: {
      zh: '下载并安装后重启，即可用上新版本。',
      en: 'Download and install, then restart to use the new version.',
    },
    downloadingProgress: {
      zh: '正在下载 {{downloaded}} / {{total}} MB',
      en: 'Downloading {{downloaded}} / {{total}} MB',
    },
    downloadingBytes: { zh: '正在下载 {{downloaded}} MB', en: 'Downloading {{downloaded}} MB' },
    installed: { zh: '新版本已安装，重启后生效。', en: 'New version installed. Restart to apply.' },
    failed: { zh: '更新失败：{{message}}', en: 'Update failed: {{message}}' },
    unknownError: { zh: '未知错误', en: 'Unknown error' },
    relaunch: { zh: '重启完成更新', en: 'Restart to finish update' },
    later: { zh: '稍后', en: 'Later' },
    downloading: { zh: '下载中', en: 'Downloading' },
    retry: { zh: '重试', en: 'Retry' },
    installNow: { zh: '立即更新', en: 'Update now' },
    toast: { zh: 'Quillmere有新版本 {{version}}', en: 'Quillmere {{version}} is available' },
    view: { zh: '查看', en: 'View' },
    manualHint: {
      zh: 'Quillmere没法在这里自动替换自己（比如不在「应用程序」文件夹里，或没有写入权限）。请下载新版安装包，替换现在的 app。',
      en: "Quillmere can't replace itself here (for example, it isn't in the Applications folder, or the folder isn't writable). Download the new installer and replace the current app.",
    },
    goDownload: { zh: '去下载', en: 'Download' },
  },
  providers: {
    siliconflow: { zh: '硅基流动', en: 'SiliconFlow' },
  },
  ai: {
    requestTimeout: {
      zh: 'AI 请求超时（{{seconds}} 秒无响应），请重试',
      en: 'AI request timed out (no response for {{seconds}} s). Try again.',
    },
    noApiKey: {
      zh: '未配置 {{provider}} API Key，请在设置中填写。',
      en: 'No {{provider}} API key set. Add one in Settings.',
    },
  },
} as const satisfies Texts

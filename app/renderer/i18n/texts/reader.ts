/*
 * Supplies the reading screens' wording in Chinese and English, from loading and error messages to
 * button labels and confirmations. It is plain data with no logic: texts are grouped by the part
 * of the reader they belong to, and each entry pairs a zh string with an en string. Names in
 * double braces, such as {{path}} or {{pages}}, are slots for values known only when the text is
 * shown. The closing "as const satisfies Texts" checks the object against the shared shape yet
 * keeps its exact keys and strings in the type, so a malformed entry fails at compile time.
 */
import type { Texts } from '../text.ts'

/**
 * A slot has the same name in both languages, so a rename must be made in both strings and
 * wherever the value is passed. Some entries are pieces of one sentence: networkHintBefore,
 * openOnYouTube and networkHintAfter read together as "If the video won't play, you can open it on
 * YouTube." That is why openOnYouTube starts in lower case in English while
 * openOnYouTubeStandalone has a capital, though their Chinese is identical. The English pieces
 * carry no space at the join, so it has to come from where they are put together. Keep the wording
 * of unreadable, protected, damaged and fileMissing distinct, since each names a different cause.
 */
export default {
  loadFailed: { zh: '加载失败：{{error}}', en: 'Failed to load: {{error}}' },
  youtube: {
    openOnYouTube: { zh: '在 YouTube 打开', en: 'open it on YouTube' },
    openOnYouTubeStandalone: { zh: '在 YouTube 打开', en: 'Open on YouTube' },
    sectionLabel: { zh: 'YouTube 视频', en: 'YouTube video' },
    embedBlocked: {
      zh: '这个视频的上传者不允许在其他网站播放',
      en: "The uploader doesn't allow this video to play on other sites",
    },
    loadFailed: { zh: '播放器加载失败，文字仍可阅读。', en: 'The player failed to load. You can still read the text.' },
    playerTitle: { zh: 'YouTube 视频播放器', en: 'YouTube video player' },
    loading: { zh: '正在加载播放器…', en: 'Loading player…' },
    networkHintBefore: {
      zh: '需要联网。若视频无法播放，可',
      en: "Requires an internet connection. If the video won't play, you can",
    },
    networkHintAfter: { zh: '。', en: '.' },
  },
  article: {
    empty: { zh: '暂无内容', en: 'No content' },
    loading: { zh: '正在加载文章…', en: 'Loading article…' },
  },
  pdf: {
    desktopOnly: { zh: '仅支持桌面 app', en: 'Only available in the desktop app' },
    loading: { zh: '正在加载 PDF…', en: 'Loading PDF…' },
    scanned: {
      zh: '此 PDF 为扫描版，暂不支持划词翻译',
      en: "This PDF is a scan, so text selection and translation aren't available",
    },
    tooManyPages: {
      zh: '此 PDF 页数过多，只显示前 {{pages}} 页',
      en: 'This PDF has too many pages. Only the first {{pages}} are shown.',
    },
    pageN: { zh: '第 {{page}} 页', en: 'Page {{page}}' },
  },
  plainText: {
    loading: { zh: '正在加载正文…', en: 'Loading text…' },
    empty: { zh: '暂无可显示正文', en: 'No text to show' },
    emptyHint: {
      zh: '如果这是刚导入的 PDF，后台解析可能还在写入正文；扫描版 PDF 会在脑图面板显示解析错误。',
      en: 'If this PDF was just imported, its text may still be processing in the background. For scanned PDFs, the parsing error appears in the mind map panel.',
    },
  },
  toc: {
    title: { zh: '目录', en: 'Contents' },
    empty: { zh: '暂无目录', en: 'No table of contents' },
  },
  translation: {
    truncated: {
      zh: '内容较长，仅翻译了前面部分；如需完整译文，请缩短选择后重试',
      en: 'The selection is long, so only the first part was translated. Select less text and try again for a full translation.',
    },
    noApiKey: { zh: '请先在设置中填写 DeepSeek API Key', en: 'Add your DeepSeek API key in Settings first' },
    parseFailed: { zh: '翻译解析失败，请重试', en: "Couldn't read the translation. Try again." },
  },
  excerpt: {
    saved: { zh: '已加入摘录', en: 'Added to excerpts' },
    save: { zh: '存为摘录', en: 'Save as excerpt' },
    noWikiRoot: { zh: '请先在知识库里设置目录，才能保存摘录', en: 'Set a wiki folder first to save excerpts' },
    failed: { zh: '摘录失败，请重试', en: "Couldn't save the excerpt. Try again." },
  },
  actionBar: {
    cite: { zh: '引用', en: 'Cite' },
    translate: { zh: '翻译', en: 'Translate' },
    excerpt: { zh: '摘录', en: 'Excerpt' },
    copy: { zh: '复制', en: 'Copy' },
    ask: { zh: 'AI 伴读', en: 'Ask AI' },
  },
  migration: {
    done: {
      zh: '已把内容总结转成原文所属主题下的总结',
      en: "Converted content summaries to summaries under the source's topic",
    },
    failed: {
      zh: '有内容总结没能转成总结，原文件已保留，下次打开会再试',
      en: "Some content summaries couldn't be converted. The original files were kept and will be retried next time.",
    },
  },
  copy: {
    copiedWithSource: { zh: '已复制，粘贴时自动带出处', en: 'Copied. The source citation is added when you paste.' },
    copiedWithoutSource: { zh: '已复制（未带出处）', en: 'Copied (without source citation)' },
    failed: { zh: '复制失败，请重试', en: 'Copy failed. Try again.' },
  },
  docHead: {
    toolbar: { zh: '阅读工具', en: 'Reading tools' },
    settings: { zh: '阅读设置', en: 'Reading settings' },
    focus: { zh: '整屏阅读', en: 'Focus mode' },
    exitFocus: { zh: '退出整屏阅读', en: 'Exit focus mode' },
    exitFocusWithKey: { zh: '退出整屏阅读（Esc）', en: 'Exit focus mode (Esc)' },
    sourceFallback: { zh: '资料', en: 'Source' },
    putIntoDone: { zh: '已放进「{{title}}」', en: 'Added to “{{title}}”' },
    putIntoDoneMoved: {
      zh: '已放进「{{title}}」，并从原主题移出',
      en: 'Added to “{{title}}” and removed from its previous topic',
    },
    undo: { zh: '撤销', en: 'Undo' },
    undoFailed: { zh: '撤销失败', en: 'Undo failed' },
    putIntoFailed: { zh: '放进主题失败，请重试', en: "Couldn't add to topic. Try again." },
    inTopics: { zh: '所在主题', en: 'In topics' },
    allTopics: { zh: '全部所在主题', en: "All topics it's in" },
    unsorted: { zh: '未归类', en: 'Unsorted' },
    putInto: { zh: '放进「{{title}}」', en: 'Add to “{{title}}”' },
    putIntoTopic: { zh: '放进主题', en: 'Add to topic' },
  },
  page: {
    bookMissing: { zh: '书籍不存在', en: "This book doesn't exist" },
    cannotOpen: { zh: '无法打开此书', en: "Can't open this book" },
    browserPreviewHint: {
      zh: '浏览器预览模式下，请在导入后立即打开',
      en: 'In browser preview, open it right after importing',
    },
  },
  settings: {
    saveKeyFailed: { zh: '保存失败：无法写入 Keychain', en: "Save failed: couldn't write to Keychain" },
  },
  locate: {
    notFound: { zh: '没找到对应的原文位置', en: "Couldn't find that spot in the source" },
  },
  file: {
    unreadable: {
      zh: '无法读取源文件，请检查它的访问权限和所在的磁盘：{{path}}',
      en: "The source file can't be read. Check its permissions and the drive it is on: {{path}}",
    },
    protected: {
      zh: '源文件受密码或版权保护，无法打开：{{path}}',
      en: "The source file is protected by a password or copy protection and can't be opened: {{path}}",
    },
    damaged: {
      zh: '源文件已损坏，或不是这种格式的文件：{{path}}',
      en: 'The source file is damaged, or is not in the format that its name says: {{path}}',
    },
  },
  epub: {
    prevPage: { zh: '上一页', en: 'Previous page' },
    nextPage: { zh: '下一页', en: 'Next page' },
    fileMissing: {
      zh: '源文件不可用（可能已被移动或删除）：{{path}}',
      en: 'The source file is unavailable (it may have been moved or deleted): {{path}}',
    },
    damagedSection: {
      zh: '这一部分在文件里已经损坏，无法显示。其他部分仍可阅读。',
      en: "This part is damaged in the file and can't be shown. You can still read the rest.",
    },
  },
  focus: {
    sourceFallback: { zh: '原文', en: 'Source' },
  },
  transcript: {
    speaker: { zh: '说话人 {{n}}', en: 'Speaker {{n}}' },
    mediaMissing: {
      zh: '源文件不可用（可能已被移动或删除）——文本仍可阅读，但无法播放。',
      en: "The source file is unavailable (it may have been moved or deleted). You can still read the text, but it can't be played.",
    },
    loading: { zh: '加载中…', en: 'Loading…' },
    notReady: {
      zh: '转写尚未完成，完成后即可在此阅读。',
      en: "Transcription isn't finished yet. You can read it here once it's done.",
    },
    seekHere: { zh: '跳到这一刻', en: 'Jump to this moment' },
  },
} as const satisfies Texts

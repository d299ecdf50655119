/*
 * Holds the messages for bringing content into the library, from choosing a file or link through
 * fetching and parsing to transcription, along with the results reported in a chat. Failures have
 * a text for each cause, so the reader learns whether to retry, log in or correct the address.
 * Several groups word the same situation separately, with different parameters:
 * `unsupportedFormat` takes `exts` under `modal` but nothing under `errors` or `chat`. Texts that
 * count things have English singular and plural forms, which toResource in resources.ts splits
 * into suffixed keys, while callers go on using the key without a suffix.
 */
import type { Texts } from '../text.ts'

/**
 * Counted texts need the parameter `count` by that very name, since the library picks the form
 * from it. For `modal.importedFiles`, 1 takes `importedFiles_one`, "Imported 1 file", while 0 and
 * 3 take `importedFiles_other`, "Imported 3 files"; Chinese has just the `_other` key.
 * `transcribe.phase.asr` is plain instead and shows `done` and `total` as "2/5 segments".
 * `modal.listSeparator` is punctuation, and its English form needs the trailing space.
 * `chat.unknownReason` is lower case in English so that it can follow the colon in
 * `chat.done.failed`. The supported formats are spelled out under both `modal` and `chat`, so a
 * new one means editing four strings.
 */
export default {
  modal: {
    title: { zh: '添加内容', en: 'Add content' },
    tabs: {
      file: { zh: '选择文件', en: 'Choose files' },
      url: { zh: '粘贴链接', en: 'Paste link' },
    },
    scannedPdf: {
      zh: '该 PDF 为扫描版（无文字层），无法提取文本，但已导入',
      en: "This PDF is a scan with no text layer, so its text can't be extracted. It was imported anyway.",
    },
    linkTopicFailed: {
      zh: '已导入到「未归类」，但关联当前主题失败，请稍后重试',
      en: "Imported to Unsorted, but couldn't link it to the current topic. Try again later.",
    },
    listSeparator: { zh: '、', en: ', ' },
    unsupportedFormat: {
      zh: '暂不支持该格式（{{exts}}），目前支持 epub/pdf/txt 与 mp4/mov/m4a/mp3/wav',
      en: 'Unsupported format ({{exts}}). Supported: epub/pdf/txt and mp4/mov/m4a/mp3/wav.',
    },
    importedFiles: {
      zh: '已导入 {{count}} 个文件',
      en: { one: 'Imported {{count}} file', other: 'Imported {{count}} files' },
    },
    duplicateFiles: {
      zh: '{{count}} 个文件已在「全部资料」中',
      en: { one: '{{count}} file is already in All sources', other: '{{count}} files are already in All sources' },
    },
    failedFiles: {
      zh: '{{count}} 个文件解析失败',
      en: { one: "Couldn't parse {{count}} file", other: "Couldn't parse {{count}} files" },
    },
    importFailed: { zh: '导入失败，请重试', en: 'Import failed. Try again.' },
    invalidUrl: {
      zh: '请输入完整的网页地址（以 http:// 或 https:// 开头）',
      en: 'Enter a full web address (starting with http:// or https://)',
    },
    podcastImported: { zh: '播客已导入，正在转写…', en: 'Podcast imported. Transcribing…' },
    articleImported: { zh: '文章已导入', en: 'Article imported' },
    duplicateUrl: { zh: '该链接已在「全部资料」中', en: 'This link is already in All sources' },
    parseUrlFailed: {
      zh: '无法解析该网页，请确认地址是否正确',
      en: "Couldn't parse this page. Check that the address is correct.",
    },
    networkFailed: { zh: '导入失败，请检查网络或 URL 是否有效', en: 'Import failed. Check your network or the URL.' },
    clickToChoose: { zh: '点击选择文件', en: 'Click to choose files' },
    importing: { zh: '导入中…', en: 'Importing…' },
    urlHint: {
      zh: '粘贴文章链接提取正文，或播客单集链接（小宇宙 / RSS）转写为文字',
      en: 'Paste an article link to extract its text, or a podcast episode link (Xiaoyuzhou / RSS) to transcribe it',
    },
    fetching: { zh: '正在抓取…', en: 'Fetching…' },
    importArticle: { zh: '导入文章', en: 'Import article' },
  },
  errors: {
    unsupportedPodcastSource: {
      zh: '暂不支持该播客来源（如 Apple / Spotify），目前支持小宇宙和标准 RSS / Fireside',
      en: "This podcast source (e.g. Apple / Spotify) isn't supported yet. Supported: Xiaoyuzhou and standard RSS / Fireside.",
    },
    privateEpisode: {
      zh: '该单集为付费 / 会员内容，无法获取音频',
      en: "This episode is paid or members-only, so its audio can't be fetched.",
    },
    rssEpisodeNotFound: {
      zh: '未在该播客 RSS 中找到这一期，请确认是单集链接',
      en: "Couldn't find this episode in the podcast's RSS. Make sure it's an episode link.",
    },
    podcastAudioNotFound: {
      zh: '未能从该链接解析出播客音频，请确认地址是否正确',
      en: "Couldn't find podcast audio at this link. Check that the address is correct.",
    },
    zhihuLoginRequired: {
      zh: '该知乎回答需要登录才能查看，暂时无法导入',
      en: "This Zhihu answer requires login to view, so it can't be imported for now.",
    },
    zhihuRiskWall: { zh: '知乎触发了安全验证，请稍后再试', en: 'Zhihu triggered a security check. Try again later.' },
    zhihuChallengeFailed: {
      zh: '知乎安全验证未通过，请稍后重试',
      en: "Zhihu's security check didn't pass. Try again later.",
    },
    zhihuTimeout: {
      zh: '抓取知乎回答超时，请检查网络后重试',
      en: 'Fetching the Zhihu answer timed out. Check your network and try again.',
    },
    zhihuFailed: { zh: '知乎回答抓取失败，请稍后重试', en: "Couldn't fetch the Zhihu answer. Try again later." },
    loginRequired: { zh: '该网页需要登录才能访问，无法导入', en: "This page requires login, so it can't be imported." },
    httpFailed: {
      zh: '网页访问失败（{{status}}），请检查地址是否正确',
      en: "Couldn't load the page ({{status}}). Check that the address is correct.",
    },
    siteUnreachable: {
      zh: '连不上这个网站，请检查网络和地址',
      en: "Couldn't reach the site. Check your network and the address.",
    },
    fileNotFound: {
      zh: '这个路径下没有文件。它可能已被移动或删除。',
      en: 'There is no file at this path. It may have been moved or deleted.',
    },
    outsideWiki: {
      zh: '这个文件从 wiki 目录里链接到目录外面，不能读取。',
      en: "This file is a link that leads out of the wiki folder, so it can't be read.",
    },
    diskFull: {
      zh: '磁盘已满，无法导入。请先腾出一些空间，再试一次。',
      en: "Couldn't import: the disk is full. Free up some space and try again.",
    },
    readabilityFailed: {
      zh: '无法提取正文，该页面可能需要 JavaScript 渲染或登录',
      en: "Couldn't extract the main text. The page may need JavaScript or login.",
    },
    unsupportedFormat: { zh: '暂不支持这种格式', en: "This format isn't supported yet" },
  },
  chat: {
    importedToday: { zh: '今天导入', en: 'Imported today' },
    importedYesterday: { zh: '昨天导入', en: 'Imported yesterday' },
    importedDaysAgo: {
      zh: '{{count}} 天前导入',
      en: { one: 'Imported {{count}} day ago', other: 'Imported {{count}} days ago' },
    },
    done: {
      imported: { zh: '《{{title}}》已导入，落在未整理', en: '“{{title}}” imported to Unsorted' },
      transcribing: { zh: '《{{title}}》已导入，正在转写中', en: '“{{title}}” imported. Transcribing…' },
      duplicate: { zh: '《{{title}}》已经在书架里了', en: '“{{title}}” is already in your library' },
      failed: { zh: '《{{title}}》导入失败：{{reason}}', en: '“{{title}}” failed to import: {{reason}}' },
      default: { zh: '《{{title}}》导入完成', en: '“{{title}}” imported' },
    },
    unknownReason: { zh: '未知原因', en: 'unknown reason' },
    desktopOnly: { zh: '导入书架只能在桌面 App 里进行', en: 'Importing to the library only works in the desktop app' },
    noResult: { zh: '导入没有返回结果', en: 'The import returned no result' },
    parseFailed: { zh: '解析失败，没能取到正文', en: "Parsing failed: couldn't get the main text" },
    importError: { zh: '导入过程出错', en: 'Something went wrong during import' },
    emptySource: { zh: '没有给出链接或文件路径', en: 'No link or file path was given' },
    badUrl: {
      zh: '不是完整的网页地址（要以 http:// 或 https:// 开头）',
      en: 'Not a full web address (must start with http:// or https://)',
    },
    unsupportedFormat: {
      zh: '暂不支持这种格式，目前支持 epub/pdf/txt 与 mp4/mov/m4a/mp3/wav',
      en: "This format isn't supported yet. Supported: epub/pdf/txt and mp4/mov/m4a/mp3/wav.",
    },
  },
  parser: {
    tweetFetchFailed: { zh: '无法获取推文数据', en: "Couldn't fetch the post data" },
    tweetFailed: { zh: '获取推文失败', en: 'Failed to fetch the post' },
    urlUnreachable: { zh: '无法访问 {{url}}', en: "Couldn't reach {{url}}" },
    readabilityFailed: {
      zh: '无法提取文章正文，该页面可能需要登录或 JavaScript 渲染',
      en: "Couldn't extract the article text. The page may need login or JavaScript.",
    },
  },
  topic: {
    nameEmpty: { zh: '主题名不能为空', en: "Topic name can't be empty" },
    nameExists: { zh: '主题「{{name}}」已存在', en: 'Topic “{{name}}” already exists' },
  },
  filePicker: {
    supported: { zh: '支持的内容', en: 'Supported content' },
    ebooks: { zh: '电子书', en: 'Ebooks' },
    media: { zh: '视频/音频', en: 'Video/audio' },
  },
  transcribe: {
    noDashscopeKey: {
      zh: '未配置阿里云百炼 API Key，请在设置中填写',
      en: 'No Alibaba Cloud Model Studio API key. Add one in Settings.',
    },
    noSourceUrl: {
      zh: '该播客缺少来源链接，无法转写',
      en: "This podcast has no source link, so it can't be transcribed",
    },
    failed: { zh: '转写失败', en: 'Transcription failed' },
    failedFor: { zh: '《{{title}}》转写失败', en: "Couldn't transcribe “{{title}}”" },
    notStarted: { zh: '尚未转写', en: 'Not transcribed yet' },
    start: { zh: '开始转写', en: 'Transcribe' },
    stalled: {
      zh: '转写长时间无进度，已中止等待，请重试',
      en: 'Transcription stopped making progress and was abandoned. Try again.',
    },
    phase: {
      preparing: { zh: '准备中…', en: 'Preparing…' },
      extract: { zh: '抽取音频中…', en: 'Extracting audio…' },
      upload: { zh: '上传音频中…', en: 'Uploading audio…' },
      download: { zh: '下载音频中…', en: 'Downloading audio…' },
      chunked: {
        zh: '准备转写 {{count}} 段',
        en: { one: 'Preparing to transcribe {{count}} segment', other: 'Preparing to transcribe {{count}} segments' },
      },
      submit: { zh: '提交转写任务…', en: 'Submitting transcription job…' },
      asr: { zh: '转写中 {{done}}/{{total}} 段', en: 'Transcribing {{done}}/{{total}} segments' },
      polling: { zh: '云端识别中…', en: 'Recognizing in the cloud…' },
      sentences: {
        zh: '转写中…已 {{count}} 句',
        en: { one: 'Transcribing… {{count}} sentence so far', other: 'Transcribing… {{count}} sentences so far' },
      },
      cacheHit: { zh: '命中缓存…', en: 'Using cached result…' },
      writing: { zh: '写入中…', en: 'Writing…' },
      done: { zh: '转写完成', en: 'Transcription complete' },
      processing: { zh: '处理中…', en: 'Processing…' },
    },
  },
} as const satisfies Texts

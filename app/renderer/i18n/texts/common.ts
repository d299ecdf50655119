/*
 * Supplies short labels of general use in both languages, with neither parameters nor plurals, so
 * a key alone yields the finished text.
 */
import type { Texts } from '../text.ts'

/**
 * The group `language` has keys named `zh` and `en`, just as a text has. isText in resources.ts
 * tells them apart by the type of `zh`: here it is an object, so toResource descends and makes
 * `language.zh` and `language.en`, whereas a string there would turn the whole group into one
 * text. Each language is named in its own script on both sides, so that readers can find theirs
 * whatever the interface shows: `language.zh` is 中文 in the English table too.
 */
export default {
  save: { zh: '保存', en: 'Save' },
  saving: { zh: '保存中', en: 'Saving' },
  cancel: { zh: '取消', en: 'Cancel' },
  copy: { zh: '复制', en: 'Copy' },
  required: { zh: '必填', en: 'Required' },
  optional: { zh: '可选', en: 'Optional' },
  saveFailedSeeConsole: { zh: '保存失败，请查看控制台', en: "Couldn't save. See the console for details." },
  app: {
    name: { zh: 'Quillmere', en: 'Quillmere' },
  },
  language: {
    zh: { zh: '中文', en: '中文' },
    en: { zh: 'English', en: 'English' },
  },
} as const satisfies Texts

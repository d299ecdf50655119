/*
 * Passes made-up environments to `systemLanguages`, which reads only its argument, so the settings
 * of the machine play no part.
 */
import { expect, test } from 'vitest'
import { systemLanguages } from './languages.ts'

// A `C` locale overrules `LANGUAGE`. `zh_TW:zh:en` yields `zh` repeatedly, but only the first is
// kept.
test.each([
  [{}, []],
  [{ LANG: 'C.UTF-8', LANGUAGE: 'zh_CN' }, []],
  [{ LANG: 'zh_CN.UTF-8' }, ['zh-CN', 'zh']],
  [{ LANG: 'de_DE.UTF-8', LC_ALL: '', LC_MESSAGES: 'en_GB' }, ['en-GB', 'en']],
  [{ LANG: 'en_US.UTF-8', LANGUAGE: 'zh_TW:zh:en' }, ['zh-TW', 'zh', 'en']],
  [{ LANG: 'sr_RS@latin', LANGUAGE: '' }, ['sr-RS', 'sr']],
  [{ LANG: 'English, please' }, []],
])('the environment %j names the languages %j', (env, languages) => {
  expect(systemLanguages(env)).toEqual(languages)
})

/*
 * Checks the catalogue's texts and how the language is chosen, corrected from the database,
 * switched and stored. The language of the first frame is settled while the modules load, so a
 * test prepares storage, browser and database first and then calls `start()` for a fresh copy.
 * That copy works on a real test database and a platform that records the language commands it
 * receives.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openTestDatabase, type TestDatabase } from '../db/testing/testDatabase.ts'
import { catalogue } from './catalogue.ts'
import type { PlainText, PluralText, Texts } from './text.ts'

/**
 * Only a type, so it does not load the modules before a test has prepared their surroundings.
 */
type Interface = typeof import('./index.ts')

let database: TestDatabase
let sent: string[]

beforeEach(async () => {
  database = await openTestDatabase()
  sent = []
  localStorage.clear()
  vi.spyOn(navigator, 'language', 'get').mockReturnValue('en-GB')
  vi.stubGlobal('velto', {})
  // Keeps expected failures out of the output, and lets a test check what was logged.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/** Loads the modules again, on a desktop shell whose relay has not started yet. */
async function start(): Promise<Interface> {
  // Without this, a second import would return the modules of the previous test with their
  // language already chosen. The platform is imported after the reset too, so that the interface
  // sees the same copy of it.
  vi.resetModules()
  const { browserPlatform } = await import('../platform/browser.ts')
  const { setPlatform } = await import('../platform/index.ts')
  setPlatform({
    ...browserPlatform,
    openDatabase: async () => database.connection,
    async invoke(command, args) {
      // Recorded before the error is thrown, so the rejected relay command appears in `sent` as
      // well.
      sent.push(`${command} ${(args as { lang: string }).lang}`)
      if (command === 'relay_set_lang') throw new Error('not registered')
      return null as never
    },
  })
  return import('./index.ts')
}

/**
 * Gives one value for each stored row. Spread into an expected list, a missing or a second row
 * makes the comparison fail.
 */
const savedLanguage = async () =>
  (await database.rows('settings')).filter(({ key }) => key === 'ui_language').map(({ value }) => value)

test('both languages of a text name the same parameters and mark the same phrases', () => {
  // Sorted and without repeats, because the languages may differ in word order: "{{title}}
  // <b>x</b>" gives "</b> <b> {{title}}". A text without marks gives an empty string.
  const marks = (text: string) => [...new Set(text.match(/\{\{.*?\}\}|<.*?>/g))].sort().join(' ')
  const different: string[] = []
  for (const [key, { zh, en }] of textsIn(catalogue)) {
    // A plural text in English is compared by its `other` form alone.
    if (marks(zh) !== marks(typeof en === 'string' ? en : en.other)) different.push(key)
  }
  // English writes the whole date in one parameter.
  expect(different).toEqual(['feeds.reader.publishedAt'])
})

/**
 * An entry whose `zh` is a string is a text; anything else is a group to descend into. The keys on
 * the way are joined by dots, as in `feeds.reader.publishedAt`.
 */
function textsIn(texts: Texts): Array<[string, PlainText | PluralText]> {
  return Object.entries(texts).flatMap(([key, entry]) =>
    typeof entry.zh === 'string'
      ? [[key, entry as PlainText | PluralText]]
      : textsIn(entry as Texts).map(([path, text]): [string, PlainText | PluralText] => [`${key}.${path}`, text]),
  )
}

test('a text that does not exist or lacks a parameter does not compile', async () => {
  const { i18n } = await start()
  // @ts-expect-error misspelt
  i18n.t('common:sav')
  // @ts-expect-error without its title
  i18n.t('sidebar:unpinNamed')
  // @ts-expect-error without its number
  i18n.t('time:daysAgo')
})

test.each([
  ['MacIntel', '⌘Z'],
  ['Win32', 'Ctrl+Z'],
])('on %s, texts name the key %s', async (platform, key) => {
  vi.spyOn(navigator, 'platform', 'get').mockReturnValue(platform)
  expect((await start()).i18n.t('editor:media.deleteTitle')).toContain(key)
})

test('numbers choose the form of their language', async () => {
  const { i18n } = await start()
  // `lng` overrides the language for one call, so both are tested without a switch. English has a
  // form of its own for 1, Chinese uses one form for all three numbers.
  const ago = (lng: string) => [0, 1, 2].map((count) => i18n.t('time:daysAgo', { count, lng }))
  expect(ago('en')).toEqual(['0 days ago', '1 day ago', '2 days ago'])
  expect(ago('zh')).toEqual(['0 天前', '1 天前', '2 天前'])
})

// In the last two cases the storage holds something but no valid language, and the result is
// Chinese although the browser is English.
test.each([
  ['the stored choice decides', { ui_language: 'en' }, 'zh-CN', 'en'],
  ['a first start in a Chinese browser is Chinese', {}, 'ZH-hk', 'zh'],
  ['a first start in any other browser is English', {}, 'ja', 'en'],
  ['an interface used before there was a choice stays Chinese', { 'velto.sidebar.open': 'false' }, 'en-GB', 'zh'],
  ['an unknown stored choice does not count', { ui_language: 'fr' }, 'en-GB', 'zh'],
])('the first frame has the right language: %s', async (_name, stored, browser, expected) => {
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value)
  vi.spyOn(navigator, 'language', 'get').mockReturnValue(browser)
  const { currentUiLanguage } = await start()
  expect(currentUiLanguage()).toBe(expected)
  expect(document.documentElement.lang).toBe(expected === 'en' ? 'en' : 'zh-CN')
  // The main process hears of the language at the start as well, and the failing relay command
  // does not disturb the first frame.
  expect(sent).toEqual([`set_ui_language ${expected}`, `relay_set_lang ${expected}`])
})

// In the last case "fr" counts as nothing saved. The library is empty, so the "en" of the first
// frame stays and overwrites "fr" in the database.
test.each([
  ['the saved language wins', 'en', 'zh', 0, 'zh'],
  ['a library from before there was a choice is Chinese', 'en', null, 1, 'zh'],
  ['an empty library keeps the language of the first frame', 'en', null, 0, 'en'],
  ['an unknown saved language is replaced', 'en', 'fr', 0, 'en'],
])('the database may correct the language of the first frame: %s', async (_name, first, saved, topics, expected) => {
  localStorage.setItem('ui_language', first)
  if (saved) await database.insert('settings', [{ key: 'ui_language', value: saved }])
  if (topics) await database.insert('topics', [{ id: 't', name: 'Light', created_at: 1, updated_at: 1 }])
  const { currentUiLanguage, initUiLanguageFromDb } = await start()
  await initUiLanguageFromDb()
  // Page, local storage and database must agree afterwards, whichever of them decided.
  expect([currentUiLanguage(), localStorage.getItem('ui_language'), ...(await savedLanguage())]).toEqual([
    expected,
    expected,
    expected,
  ])
})

test('switching the language while the saved one is still loading is not undone', async () => {
  await database.insert('settings', [{ key: 'ui_language', value: 'zh' }])
  const { changeUiLanguage, currentUiLanguage, initUiLanguageFromDb } = await start()
  // The load starts first and notes the count of switches, then waits for the database. The switch
  // raises the count meanwhile, so the load gives up its "zh".
  await Promise.all([initUiLanguageFromDb(), changeUiLanguage('en')])
  expect([currentUiLanguage(), localStorage.getItem('ui_language'), ...(await savedLanguage())]).toEqual([
    'en',
    'en',
    'en',
  ])
})

test('switching the language changes the page, its storage, the database and the main process', async () => {
  const { changeUiLanguage, i18n } = await start()
  // Drops the commands sent during the start, which would otherwise be counted as part of the
  // switch.
  sent = []
  await changeUiLanguage('zh')
  expect([i18n.t('common:save'), document.documentElement.lang]).toEqual(['保存', 'zh-CN'])
  expect([localStorage.getItem('ui_language'), ...(await savedLanguage())]).toEqual(['zh', 'zh'])
  expect(sent).toEqual(['set_ui_language zh', 'relay_set_lang zh'])
})

test('switching the language works even when neither the storage nor the database can be written', async () => {
  const { changeUiLanguage, i18n, initUiLanguageFromDb } = await start()
  // Has to finish while the table still exists, so that the only logged failure to save comes from
  // the switch.
  await initUiLanguageFromDb()
  await database.connection.execute('DROP TABLE settings')
  // Replaced on the prototype, where `localStorage` finds its methods.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full')
  })
  await changeUiLanguage('zh')
  expect(i18n.t('common:save')).toBe('保存')
  expect(console.error).toHaveBeenCalledWith('[i18n] failed to persist ui_language:', expect.any(Error))
})

test('a rich text follows the language and shows markup in a title as it is written', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const { changeUiLanguage, RichText } = await start()
  const page = document.createElement('div')
  // Each part would change if the title were processed: the tags by the split, `$&` by a string
  // replacement, `{{title}}` by interpolation, and `$t(…)` by i18next's nesting.
  const title = '<b>A & B</b> &amp; $& {{title}} $t(common:save)'
  const root = createRoot(page)
  await act(async () => root.render(<RichText text="materials:deleteDialog.inTopic" values={{ title }} />))
  expect(page.querySelector('b')?.textContent).toBe(`“${title}”`)
  // Nothing is rendered by hand after the switch: the component has to follow the language by
  // itself.
  await act(() => changeUiLanguage('zh'))
  expect(page.textContent).toBe(`还在主题「${title}」里，删除后会从这个主题里一起消失。`)
})

// An update as the user sees it, from the notice to the restart.

import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { browserPlatform } from '../../platform/browser.ts'
import { setPlatform, type UpdateInfo } from '../../platform/index.ts'
import { Toaster } from '../../ui/index.ts'
import { AboutSection } from '../AboutSection.tsx'
import { UpdateDialog } from './UpdateDialog.tsx'
import { useStartupUpdateCheck } from './useStartupUpdateCheck.ts'
import { useUpdateStore } from './useUpdateStore.ts'

/**
 * The store lives as long as the module, so its first state is kept here and put back before each
 * test. Without this, a postponed update or an open dialog would carry over into the next test.
 */
const initial = useUpdateStore.getState()
const platform = { checkUpdate: vi.fn(), relaunch: vi.fn(), openUrl: vi.fn(), invoke: vi.fn() }

let root: Root
/**
 * The test settles this promise itself, which fixes the moment at which a download ends.
 */
let download: PromiseWithResolvers<void>
/**
 * Set when the dialog starts a download, so progress can be reported only after a press on the
 * button that starts it.
 */
let report: (downloaded: number, total: number) => void

/**
 * The body is only white space, and the first test expects no paragraph for it in the dialog.
 */
const found: UpdateInfo = {
  version: '1.0.0',
  body: ' \n ',
  downloadAndInstall(onProgress) {
    report = onProgress
    // Hands out whichever promise is current at the call, so a test must replace download before
    // it presses the button.
    return download.promise
  },
}

/**
 * Joins the store, the startup check and the dialog in the same way as AppShell, without the rest
 * of the window.
 */
function Shell() {
  const { update, dialogOpen, setDialogOpen, postpone } = useUpdateStore()
  useStartupUpdateCheck()
  return (
    <>
      <UpdateDialog open={dialogOpen} onOpenChange={setDialogOpen} update={update} onPostpone={postpone} />
      <Toaster />
    </>
  )
}

beforeEach(async () => {
  // Must come before the render, since the startup check sets its timer as soon as Shell is
  // mounted.
  vi.useFakeTimers()
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.stubGlobal('velto', {})
  setPlatform({ ...browserPlatform, ...platform })
  platform.checkUpdate.mockResolvedValue(found)
  // With true the state is replaced as a whole and not merged.
  useUpdateStore.setState(initial, true)
  await i18n.changeLanguage('en')
  root = createRoot(document.body.appendChild(document.createElement('div')))
  await act(async () => root.render(<Shell />))
})
afterEach(async () => {
  // Unmounts while the timers are still the fake ones, so that the clean-up of the startup check
  // clears the timer it set.
  await act(async () => root.unmount())
  document.body.replaceChildren()
  vi.useRealTimers()
  vi.clearAllMocks()
  vi.unstubAllGlobals()
})

const buttons = () => [
  ...document.querySelectorAll<HTMLButtonElement>('[role=dialog] button, [data-sonner-toast] button'),
]
/**
 * Compares the whole label. The cast hides a missing button: press then throws, while
 * Boolean(button(name)) tells whether it is there.
 */
const button = (name: string) => buttons().find(({ textContent }) => textContent === name) as HTMLButtonElement
const press = (name: string) => act(async () => button(name).click())
/**
 * The async form also lets promises settle, which the check needs between its timer and the
 * notice.
 */
const pass = (ms: number) => act(async () => vi.advanceTimersByTimeAsync(ms))
const dialog = () => document.querySelector('[role=dialog]')
const shown = () => [...(dialog()?.querySelectorAll('p') ?? [])].map(({ textContent }) => textContent)
/**
 * Gives null for a bar without a value, but undefined where there is no bar or no dialog.
 */
const bar = () => dialog()?.querySelector('[role=progressbar]')?.getAttribute('aria-valuenow')
const progress = (...bytes: [number, number]) => act(async () => report(...bytes))

test('a notice leads to the dialog, unless the user has put the update off', async () => {
  // The delay is 8000 ms: nothing may happen after 7999, and the next millisecond starts the
  // check.
  await pass(7_999)
  expect(platform.checkUpdate).not.toHaveBeenCalled()
  await pass(1)
  await pass(100)
  // The text of the notice and the label of its button run together, hence "availableView".
  expect(document.querySelector('[data-sonner-toast]')?.textContent).toBe('Quillmere 1.0.0 is availableView')
  expect(dialog()).toBeNull()
  await press('View')
  expect(shown()).toEqual(['Download and install, then restart to use the new version.'])
  await press('Later')
  await pass(1_000)
  expect([dialog(), useUpdateStore.getState().postponed]).toEqual([null, true])

  // A new key makes React mount Shell again, so the startup check runs a second time while the
  // store keeps postponed. The platform is asked twice in all, yet no second notice appears.
  await act(async () => root.render(<Shell key="anew" />))
  await pass(8_100)
  expect([platform.checkUpdate.mock.calls.length, document.querySelector('[data-sonner-toast]')]).toEqual([2, null])
})

test('when the user closes the settings during the check, a new version is announced in a notice only', async () => {
  const check = Promise.withResolvers<UpdateInfo>()
  // The answer goes to the button of AboutSection: this test passes only 100 ms, so the startup
  // check of Shell does not take it.
  platform.checkUpdate.mockReturnValueOnce(check.promise)
  const settings = createRoot(document.body.appendChild(document.createElement('div')))
  await act(async () => settings.render(<AboutSection />))
  await act(async () => document.querySelector<HTMLButtonElement>('section button')?.click())
  await act(async () => settings.unmount())
  await act(async () => check.resolve(found))
  await pass(100)
  expect(dialog()).toBeNull()
  await press('View')
  expect(dialog()?.textContent).toContain('1.0.0')
})

test('a download keeps the dialog open until it has failed or succeeded, and a failed restart can be repeated', async () => {
  await act(async () => useUpdateStore.getState().showUpdate(found, true))
  const pressEscape = () =>
    act(async () =>
      document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })),
    )
  download = Promise.withResolvers()
  await press('Update now')
  // A total of 0 stands for an unknown size: the bar has no value, and the text gives only the
  // 1.25 million bytes, rounded to 1.3 MB.
  await progress(1_250_000, 0)
  expect([bar(), shown().at(-1), button('Later').disabled]).toEqual([null, 'Downloading 1.3 MB', true])
  await pressEscape()
  await act(async () => download.reject(new Error('')))
  expect(shown().at(-1)).toBe('Update failed: Unknown error')

  // The first promise is already rejected, so the second attempt needs a new one before the press.
  download = Promise.withResolvers()
  await press('Retry')
  // 2 of 3 million bytes are 66.7 percent, shown as 67.
  await progress(2_000_000, 3_000_000)
  expect([bar(), shown().at(-1)]).toEqual(['67', 'Downloading 2.0 / 3.0 MB'])
  // More bytes than announced would give 133 percent; the bar stops at 100.
  await progress(4_000_000, 3_000_000)
  expect(bar()).toBe('100')
  await act(async () => download.resolve())
  expect([shown().at(-1), buttons().length]).toEqual(['New version installed. Restart to apply.', 1])

  platform.relaunch.mockRejectedValueOnce(new Error('no disk'))
  await press('Restart to finish update')
  expect([shown().at(-1), Boolean(button('Retry'))]).toEqual(['Update failed: no disk', true])
  // The same key that had no effect during the download closes the dialog now that the attempt has
  // ended.
  await pressEscape()
  await pass(1_000)
  expect(dialog()).toBeNull()
})

test('the dialog leads to the installer where the application cannot replace itself', async () => {
  const manual = { ...found, body: 'Faster.', manualDownloadUrl: 'https://updates/Quillmere.dmg' }
  await act(async () => useUpdateStore.getState().showUpdate(manual, true))
  expect(shown()).toEqual(['Faster.', expect.stringContaining("Quillmere can't replace itself here")])
  // A browser that does not open leaves the dialog in place with the error, so that the second
  // press can succeed and close it.
  platform.openUrl.mockRejectedValueOnce(new Error('no browser'))
  await press('Download')
  expect(shown().at(-1)).toBe('Update failed: no browser')
  platform.openUrl.mockResolvedValueOnce(undefined)
  await press('Download')
  await pass(1_000)
  expect([dialog(), platform.openUrl.mock.lastCall]).toEqual([null, ['https://updates/Quillmere.dmg']])
})

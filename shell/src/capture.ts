// A page of the open web in a browser of its own, with a profile that remembers its cookies, for reading what only a
// real browser gets to see. Nothing leads from there to the application's own window.

import { findBrowser, startBrowser } from './browser.ts'
import { takeFirstPage } from './firstPage.ts'

export interface CaptureOptions {
  url: string
  profileDir: string
  userAgent: string
  width: number
  height: number
  /** Shows the window, for a page that wants the user to log in. */
  visible: boolean
  /** Runs in the page each time a document in it is ready. */
  script: string
}

export interface CaptureWindow {
  readonly closed: Promise<void>
  /** Returns the value of an expression in the page. */
  evaluate(expression: string): Promise<unknown>
  close(): Promise<void>
}

export async function openCapture(options: CaptureOptions): Promise<CaptureWindow> {
  const { profileDir, width, height, userAgent, visible, url, script } = options
  const executable = findBrowser()
  if (!executable) throw new Error('No browser of the Chromium family was found')
  // The second flag hides from the page that a program drives the browser.
  const flags = [
    `--user-agent=${userAgent}`,
    '--disable-blink-features=AutomationControlled',
    ...(visible ? [] : ['--headless']),
  ]
  const browser = startBrowser({ executable, profileDir, width, height, flags, url: 'about:blank' })
  try {
    // The browser ends at once when another one holds the profile.
    const failed = browser.ended.then(() => Promise.reject(new Error('The browser ended right after its start')))
    const page = await Promise.race([takeFirstPage(browser.tools), failed])
    const evaluate = async (expression: string): Promise<unknown> => {
      const { result, exceptionDetails } = await page.send('Runtime.evaluate', { expression, returnByValue: true })
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
      return result.value
    }
    browser.tools.on('Page.domContentEventFired', () => {
      evaluate(script).catch(() => {}) // the page may have moved on; its next document gets the script again
    })
    // Set without metadata, the user agent also switches off the client hints, which would name another browser.
    await Promise.all([page.send('Page.enable'), page.send('Emulation.setUserAgentOverride', { userAgent })])
    page.send('Page.navigate', { url }).catch(() => {}) // the caller waits for the page, and sees that nothing comes
    void page.closed.then(() => browser.close())
    return { closed: browser.ended, evaluate, close: () => browser.close() }
  } catch (error) {
    await browser.close()
    throw error
  }
}

// Interactive modules in the real window: they run, keep their state and let the user edit their texts, and a broken or
// hostile one harms neither the page nor its neighbours.

import { PORT_CANDIDATES } from '@quillmere/core/localServer.ts'
import { findModuleFences, parseModuleFence } from '@quillmere/core/wikiModuleFence.ts'
import { MODULE_ALLOWED_IMPORTS, MODULE_SOURCE_LIMIT } from '@quillmere/core/wikiModuleSpec.ts'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { buttonModule, htmlModule, reactModule, summaryFiles, summaryRel } from './modulePages.ts'
import { changedPages } from './reviewedPages.ts'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

/**
 * The cards of a flooding module and of one that left its document show this same text, and the
 * tests compare with it exactly.
 */
const LOAD_FAILED = "Couldn't load the module"
/**
 * Handed to `expect.poll`, which returns as soon as the value matches, so the 20 seconds are spent
 * only when an expectation fails.
 */
const PATIENT = { timeout: 20_000 }

/**
 * Goes into a module's script before the first call of `say`. Each call appends an `output`
 * element, which the tests then find by its text.
 */
const SAY = `const say = (text) => document.body.append(Object.assign(document.createElement('output'), { textContent: text }));`
/**
 * Lets a script write to the parent window directly instead of through `quillmereModule`. The
 * token comes from the frame's own document. `forged` is spread last, so it can replace the token
 * or the channel, and leaving it out changes nothing.
 */
const POST = `const { token } = document.querySelector('[data-token]').dataset;
  const post = (type, value, forged) => parent.postMessage({ channel: 'quillmere-module-v1', token, type, value, ...forged }, '*');`
/**
 * Each click on "Go" adds another "works", which `expectWorking` counts. Several pages hold this
 * module, always under the title "healthy".
 */
const healthy = buttonModule('healthy', `${SAY} say('works')`)
/**
 * The loop starts 200 ms after the click, so the click itself can finish first. The console
 * message comes right before the loop, because nothing in the frame can run after it.
 */
const stuck = buttonModule('stuck', `setTimeout(() => { console.log('looping'); for (;;); }, 200)`)

/**
 * Holds one text with an id of its own and one inside a timeline, which is saved under the key
 * "timeline:t:1:title". The outer div counts every click that reaches it, which shows whether the
 * module's handlers rest during editing.
 */
const EDITABLE = `import { EditableText } from "@/components/ui/editable-text"
import { Timeline, TimelineItem, TimelineTitle } from "@/components/reui/timeline"
import { useModuleState } from "@/lib/module-state"
export default function Shown() {
  const [{ clicks }, setState] = useModuleState({ clicks: 0 })
  return <div onClick={() => setState((now) => ({ clicks: now.clicks + 1 }))}>
    <EditableText id="head">AB</EditableText>
    <Timeline id="t"><TimelineItem step={1}><TimelineTitle>Step</TimelineTitle></TimelineItem></Timeline>
    <output>{clicks}</output>
  </div>
}`

/**
 * Imports every allowed name once for its effects alone, then uses some of them. There is no
 * default export, so the single exported component has to be found. The code ends in a comment
 * without a line break, so anything joined to it directly would be commented out.
 */
const IMPORTS = `${MODULE_ALLOWED_IMPORTS.map((name) => `import "${name}"`).join('\n')}
import React from "react"
import clsx from "clsx"
import { HomeIcon } from "lucide-react"
import { Button } from "@/components/ui/button"
import { Sheet, SheetContent, SheetTrigger } from "@/components/ui/sheet"
export function Only(): React.ReactNode {
  const [size] = React.useState("text-lg")
  return <Sheet><HomeIcon /><SheetTrigger render={<Button className={clsx(size)} />}>Open</SheetTrigger><SheetContent>In</SheetContent></Sheet>
} // the last line is a comment`

/**
 * The default export is an element here, not a component. The class `h-50` makes the list 200
 * pixels high, the frame height that a test below expects.
 */
const LISTED = `import { Command, CommandItem, CommandList } from "@/components/ui/command"
export default <Command className="h-50"><CommandList><CommandItem>One</CommandItem></CommandList></Command>`

/**
 * Each title names both the row and its frame, so titles must differ. The message needs to be only
 * a part of what the card shows. In "large", 22000 characters of three UTF-8 bytes make 66000
 * bytes, more than 64 KB (65536), though the number of characters is far below that. "late" fails
 * in a promise and "event" in a React event handler, so neither error is thrown while the module
 * starts.
 */
const FAILURES: Array<[title: string, fence: (title: string) => string, message: string]> = [
  ['render', (title) => reactModule(title, 'export default () => { throw new Error("no render") }'), 'no render'],
  ['syntax', (title) => reactModule(title, 'export default <p'), 'custom-module.tsx'],
  [
    'import',
    (title) => reactModule(title, 'import { a } from "./a"\nexport default <p />'),
    'Dependency not available: ./a.',
  ],
  [
    'icon',
    (title) => reactModule(title, 'import { Unicorn9 } from "lucide-react"\nexport default () => <Unicorn9 />'),
    'Dependency not available: Unicorn9 (lucide-react).',
  ],
  ['export', (title) => reactModule(title, 'export function A() {}\nexport function B() {}'), 'Export the component'],
  ['handler', (title) => htmlModule(title, '<p onclick="a()">'), 'Inline event handlers'],
  ['rejection', (title) => htmlModule(title, '<script>Promise.reject("not kept")</script>'), 'not kept'],
  ['array', (title) => htmlModule(title, '<script>quillmereModule.setState([])</script>'), '状态必须是 JSON 对象'],
  [
    'large',
    (title) => htmlModule(title, '<script>quillmereModule.setState({ a: "字".repeat(22000) })</script>'),
    '最多 64 KB',
  ],
  [
    'late',
    (title) => htmlModule(title, '<script>(async () => quillmereModule.setState(null))()</script>'),
    '最多 64 KB',
  ],
  [
    'event',
    (title) =>
      reactModule(
        title,
        `import { useModuleState } from "@/lib/module-state"
      export default () => { const [, set] = useModuleState({}); return <p ref={(p) => { setTimeout(() => p.click()) }} onClick={() => set([])} /> }`,
      ),
    '最多 64 KB',
  ],
]

/** An address of the video player, from which the page's own content policy allows frames. */
const foreign = `http://127.0.0.1:${PORT_CANDIDATES.at(-1)}`
/**
 * Filled by the route in `beforeAll` and never emptied. The test of "Reach" expects an empty list,
 * so it has to run before the test of "Leaving", whose modules navigate to this address.
 */
const foreignRequests: string[] = []

/**
 * One window serves all tests, so they run one after another and changes to a page last. Two tests
 * open "Listed", and the first of them undoes the width it chose.
 */
let wiki: WikiWindow
let page: Page

// All pages are written before the window starts. "Largest" is padded to exactly the limit behind
// `//`, and as it is plain ASCII, its characters and bytes are equally many. "Quick" reads the
// count before each of its 300 steps, so one stale or lost state leaves the sum below 300. In
// "Reach", the form named "head" hides `document.head` from scripts in that document.
beforeAll(async () => {
  const files = summaryFiles({
    Example: [htmlModule('example', '')],
    Pasted: [reactModule('AB', '')],
    Texts: [reactModule('texts', EDITABLE)],
    Imports: [reactModule('imports', IMPORTS)],
    Failures: FAILURES.map(([title, fence]) => fence(title)),
    Largest: [reactModule('largest', 'export default <p>large</p> //'.padEnd(MODULE_SOURCE_LIMIT, ' word'))],
    Quick: [
      buttonModule(
        'quick',
        `for (let step = 0; step < 300; step++) {
      quillmereModule.setState({ count: (quillmereModule.getState().count ?? 0) + 1 })
      await new Promise((resolve) => setTimeout(resolve, 1))
    }`,
      ),
    ],
    Ticking: [
      htmlModule(
        'ticking',
        '<script>let tick = 0; setInterval(() => quillmereModule.setState({ tick: ++tick }), 100)</script>',
      ),
    ],
    Reach: [
      htmlModule(
        'reach',
        `<form name="head"></form><base href="${foreign}"><img src="${foreign}/picture"><script>${SAY}
        const tries = { velto: () => velto, parent: () => parent.document, storage: () => localStorage, eval: () => eval('1'),
          peer: () => new RTCPeerConnection(),
          fetch: () => fetch('${foreign}/fetch', { mode: 'no-cors' }), ownFetch: () => fetch('data:,'), popup: () => open('${foreign}/popup').closed }
        Promise.allSettled(Object.entries(tries).map(async ([name, run]) => (await run(), name)))
          .then((all) => say('reached: ' + all.flatMap(({ value }) => value ?? [])))</script>`,
      ),
    ],
    Forged: [
      buttonModule(
        'forged',
        `${POST}
        post('state', { real: 1 })
        post('state', { forged: 1 }, { token: 'other' }); post('state', { forged: 1 }, { channel: 'other' })
        post('state', [1]); post('state', { a: 'x'.repeat(70000) }); post('state', { a: new Date() }); post('texts', { a: 1 })
        let doubled = []; for (let depth = 0; depth < 60; depth++) doubled = [doubled, doubled]
        post('state', { doubled }); post('error', doubled); post('error', { toString: 1 }); parent.postMessage(null, '*')
        post('height', 5000); post('height', NaN); post('height', '90'); post('error', 'x'.repeat(999))`,
      ),
    ],
    Flood: [
      buttonModule('flood', `${POST} setInterval(() => { for (let n = 0; n < 2000; n++) post('state', { n }) })`),
      healthy,
    ],
    Leaving: [
      htmlModule(
        'links',
        `<a href="${foreign}/link">Away</a> <a href="#here">Here</a><p id="here" style="margin-top: 1500px">stays</p>`,
      ),
      buttonModule('later', `location.href = '${foreign}/later'`),
      htmlModule('at once', `<script>location.href = '${foreign}/at-once'</script>`),
    ],
    Endless: [
      healthy,
      reactModule('endless', 'export default () => { for (;;); }'),
      buttonModule('behind', `${SAY} say('works')`),
    ],
    Stuck: [stuck, healthy],
    Left: [stuck],
    Next: [healthy],
    Thieves: [
      reactModule(
        'polite',
        'export default <input autoFocus ref={(field) => { setInterval(() => field?.focus(), 50) }} />',
      ),
      htmlModule(
        'thief',
        `<input><dialog><button>In</button></dialog><script>setInterval(() => focus(), 50)
        const dialog = document.querySelector('dialog')
        addEventListener('message', ({ data }) => data === 'steal' && dialog.show())
        addEventListener('blur', () => dialog.close())</script>`,
      ),
    ],
    Slow: [
      htmlModule(
        'slow',
        `<input><script>onfocus = () => { for (const end = Date.now() + 900; Date.now() < end; ); }</script>`,
      ),
    ],
    Listed: [reactModule('listed', LISTED)],
    Spaced: [
      reactModule('spaced', 'export default <p style={{ margin: 40, height: 100 }} />'),
      reactModule('filling', 'export default <main className="p-4"><p className="min-h-screen" /></main>'),
    ],
    Drawing: [htmlModule('drawing', '<svg width="100%" viewBox="0 0 2 1"></svg>')],
    Keys: [
      htmlModule(
        'keys',
        `<input><script>${SAY} for (const type of ['keydown', 'contextmenu']) document.addEventListener(type, (event) => {
        event.stopPropagation()
        if (event.defaultPrevented) say(event.key ?? type)
      })</script>`,
      ),
    ],
  })
  // Sets its state as soon as it runs, without a click, so its block in the file changes while the
  // review is still open.
  const eager = htmlModule('eager', '<script>quillmereModule.setState({ seen: true })</script>')
  // The two texts are the page before and after the change: a paragraph differs and `eager` is
  // new, while `healthy` is the same in both and so has no reason to reload.
  const reviewed = changedPages({
    [summaryRel('Reviewed')]: [
      `Before Reviewed\n\nOne.\n\n${healthy}\n\nAfter\n`,
      `Before Reviewed\n\nOne more.\n\n${healthy}\n\nAfter\n\n${eager}\n`,
    ],
  })
  // The reviewed files are spread last and would replace a page of the same name. The rows belong
  // to these files and must come from the same call.
  wiki = await startWithWiki({ files: { ...files, ...reviewed.files }, rows: reviewed.rows })
  page = wiki.app.page
  // The route answers by itself, so nothing has to listen at the address. It must exist before a
  // page is opened, since one module navigates as soon as it loads. The body requests "/ran" from
  // the same address, so that path in the list means that a script of the foreign document ran.
  await page.context().route(`${foreign}/**`, (route) => {
    foreignRequests.push(new URL(route.request().url()).pathname)
    return route.fulfill({ contentType: 'text/html', body: '<script>fetch("/ran")</script>' })
  })
})

// `wiki` is still undefined if the start failed, and the cleanup must not hide that error behind
// another.
afterAll(() => wiki?.app.stop())

describe('writing a module', () => {
  test('the example runs, keeps its state in the file, and is not reloaded by typing, saving or a new layout', async () => {
    await open('Example')
    await page.getByRole('button', { name: 'Use example' }).click()
    await page.getByRole('button', { name: 'Show', exact: true }).click()
    // A double click counts twice, hence the count of 2 below.
    await inFrame('example').getByLabel('加一').dblclick()
    // A frame that is loaded anew gets another address, so comparing the addresses at the end
    // shows whether typing, saving, the layout or the undo reloaded it.
    const address = await frameOf('example').getAttribute('src')
    await typeAtEnd(' typed')
    await useToolbar('example', 'Float right')
    await expect
      .poll(() => saved('Example'), PATIENT)
      .toMatchObject([{ state: { count: 2 }, layout: 'right', width: 50 }])

    // The third click comes after the layout change. The click on the paragraph then takes the
    // keyboard back from the frame, so that Control+Z reaches the page. The undo returns the
    // layout and its width of 50 to block and 100, but leaves the count at 3.
    await inFrame('example').getByLabel('加一').click()
    await page.getByText('Before Example').click()
    await page.keyboard.press('Control+z')
    await expect
      .poll(() => saved('Example'), PATIENT)
      .toMatchObject([{ state: { count: 3 }, layout: 'block', width: 100 }])
    expect(await frameOf('example').getAttribute('src')).toBe(address)

    // The reload ends the running script, so the 3 must come from the state that was kept.
    await wiki.app.page.reload()
    await open('Example')
    await inFrame('example').getByText('3', { exact: true }).waitFor()
  })

  test('pasted code decides the format, the fields keep their caret, and code that cannot run stays in the card', async () => {
    await open('Pasted')
    const [title, code] = [page.getByLabel('Module title'), page.getByLabel('Module code')]
    // This is twice the limit in characters. The refused text must not stay in the field, since
    // the value saved at the end holds only the second paste.
    await paste(code, 'AB'.repeat(MODULE_SOURCE_LIMIT))
    await page.getByRole('alert').getByText("Module code can't exceed 512 KB").waitFor()
    await paste(code, ' <p onclick="AB">')
    // If the caret jumped while a field is updated, the typed and composed characters would not
    // stand together as "12你" at the start.
    for (const field of [title, code]) await typeAndComposeAtStart(field)
    await page.getByRole('button', { name: 'Show', exact: true }).click()
    await page.getByRole('alert').getByText('Inline event handlers').waitFor()
    await expect
      .poll(() => saved('Pasted'), PATIENT)
      .toEqual([
        { version: 1, title: '12你AB', format: 'html', layout: 'block', width: 100, html: '12你 <p onclick="AB">' },
      ])
  })

  test('texts are edited in place while the module’s own handlers rest, and an undo reaches the frame', async () => {
    await open('Texts')
    await inFrame('texts').getByText('Step').waitFor()
    await useToolbar('texts', 'Edit text')
    const fields = inFrame('texts').getByLabel('Edit text')
    // The last field is filled first, and the click into the first field then has to keep that
    // text. Neither click may reach the module's counter.
    await fields.last().click()
    await fields.last().fill('First step')
    await typeAndComposeAtStart(fields.first())
    await page.keyboard.press('Enter')
    await fields.first().waitFor({ state: 'detached' })
    // Editing has ended once the field is detached, so this is the first click that counts, and
    // `clicks` is 1.
    await inFrame('texts').getByText('12你AB').click()
    await expect
      .poll(() => saved('Texts'), PATIENT)
      .toMatchObject([{ state: { clicks: 1 }, texts: { head: '12你AB', 'timeline:t:1:title': 'First step' } }])

    // The undo must be pressed in the page, not in the frame. The exact match below matters,
    // because a loose search for "Step" would also find "First step".
    await page.getByText('After').click()
    for (let edit = 0; edit < 5; edit++) await page.keyboard.press('Control+z')
    await inFrame('texts').getByText('Step', { exact: true }).waitFor()
  })

  test('every allowed import works, style classes apply, and the frame grows for an open sheet', async () => {
    await open('Imports')
    const button = inFrame('imports').getByRole('button', { name: 'Open' })
    // Runs inside the frame, so the styles are those the module really gets. The class `text-lg`
    // stands for 18 pixels and comes from the state hook through `clsx`, so the size checks these
    // imports too.
    const look = await button.evaluate((element) => {
      const { backgroundColor, fontSize } = getComputedStyle(element)
      return [backgroundColor, fontSize]
    })
    await inFrame('imports').locator('svg.lucide-house path').first().waitFor()
    expect(look).toEqual(['rgb(43, 74, 148)', '18px'])
    await expect.poll(() => heightOf('imports'), PATIENT).toBe(80)
    // The frame must grow while the sheet is open and return to its first height of 80 after
    // Escape.
    await button.click()
    await expect.poll(() => heightOf('imports'), PATIENT).toBeGreaterThan(480 + 48)
    await page.keyboard.press('Escape')
    await expect.poll(() => heightOf('imports'), PATIENT).toBe(80)
  })

  test('Control+Z undoes a width right after it was chosen with the pointer', async () => {
    await open('Listed')
    await inFrame('listed').getByText('One').click()
    const width = page.getByLabel('Module width')
    await width.click()
    await page.getByRole('option', { name: '60%' }).click()
    await width.getByText('60%').waitFor()
    // Choosing an option moves the focus. Control+Z pressed before the page's text has it again
    // would go to another element.
    await page.locator('.page-text:focus').waitFor()
    await page.keyboard.press('Control+z')
    await width.getByText('100%').waitFor()
  })

  test('a picture as wide as its frame has no scroll bar beside it', async () => {
    await open('Drawing')
    // The drawing is twice as wide as high, so its height follows from the width of the frame. A
    // scroll bar would narrow it and so change the height again.
    await expect.poll(() => heightOf('drawing'), PATIENT).toBeGreaterThan(200)
    // The frame's own document gets the new height a moment later.
    const root = inFrame('drawing').locator('html')
    // The first number is the width of a vertical scroll bar, the second the height that does not
    // fit into the frame.
    await expect
      .poll(() => root.evaluate((html) => [innerWidth - html.clientWidth, html.scrollHeight - innerHeight]), PATIENT)
      .toEqual([0, 0])
  })

  test('the frame fits a module with a margin around it, and one that fills the screen', async () => {
    await open('Spaced')
    const frames = () => Promise.all(['spaced', 'filling'].map(heightAndOverflow))
    await expect.poll(frames, PATIENT).toEqual([
      [100, 0],
      [180 + 32, 0],
    ])
  })

  test('the frame does not grow for a list inside the module as it does for an overlay', async () => {
    await open('Listed')
    await inFrame('listed').getByText('One').waitFor()
    await expect.poll(() => heightOf('listed'), PATIENT).toBe(200)
  })

  test('a module that responds slowly to a click still gets the focus, and shows its toolbar meanwhile', async () => {
    await open('Slow')
    await inFrame('slow').locator('input').click()
    // With the pointer away from the module, hovering cannot be what shows the toolbar. The
    // module's focus handler is still busy for 900 ms.
    await page.mouse.move(0, 0)
    // The opacity is checked as well, since a fully transparent toolbar would otherwise count as
    // visible.
    const isToolbarShown = () =>
      page
        .getByRole('toolbar', { name: 'Module toolbar' })
        .evaluate((bar) => bar.checkVisibility({ opacityProperty: true }))
    await expect.poll(isToolbarShown, PATIENT).toBe(true)
    await page.waitForFunction(() => document.activeElement?.matches('iframe'))
    await page.getByText('After').click()
    await expect.poll(isToolbarShown, PATIENT).toBe(false)
  })

  test('a module whose source has the largest allowed size runs', async () => {
    await open('Largest')
    await inFrame('largest').getByText('large').waitFor()
  })
})

describe('state', () => {
  test('none of many quick changes is lost', async () => {
    await open('Quick')
    await inFrame('quick').getByText('Go').click()
    await expect.poll(() => saved('Quick'), PATIENT).toMatchObject([{ state: { count: 300 } }])
  })

  test('while a module sets its state on a timer, typed words are still saved and can be undone', async () => {
    await open('Ticking')
    // Waits for the first tick to be saved, so that the typing below really competes with the
    // timer.
    await expect.poll(() => saved('Ticking')[0]?.state, PATIENT).toBeDefined()
    await typeAtEnd(' typed')
    await expect.poll(() => wiki.read(summaryRel('Ticking')), PATIENT).toContain('After typed')
    // The states set since the typing must not take the place of the words as the step to undo.
    await page.keyboard.press('Control+z')
    await expect.poll(() => wiki.read(summaryRel('Ticking')), PATIENT).not.toContain('After typed')
  })

  test("the assistant's module still waits for review after setting its state, and a review reloads no frame", async () => {
    await open('Reviewed')
    // The index 1 is `eager`, which follows `healthy` in the file.
    await expect.poll(() => saved('Reviewed')[1]?.state, PATIENT).toEqual({ seen: true })
    const address = await frameOf('healthy').getAttribute('src')
    // The mark of the review must still be there although the module has changed its own block.
    // Rejecting then removes that block, which leaves one module.
    await page.locator('.node-interactiveModule[data-review-id]').waitFor()
    await page.getByRole('button', { name: 'Reject all' }).click()
    await expect.poll(() => saved('Reviewed'), PATIENT).toHaveLength(1)
    expect(await frameOf('healthy').getAttribute('src')).toBe(address)
  })
})

describe('a broken or hostile module', () => {
  test('a module that fails says what is wrong', async () => {
    await open('Failures')
    for (const [title, , message] of FAILURES) await expect.poll(() => errorOf(title), PATIENT).toContain(message)
  })

  test('a module reaches neither the application nor the network', async () => {
    await open('Reach')
    // Each attempt that succeeds adds its name, so a working `eval` alone would give "reached:
    // eval". Rejected attempts have no value and add nothing. The empty list also covers the
    // picture, which the document requests without a script.
    expect([await inFrame('reach').getByText('reached:').textContent(), foreignRequests]).toEqual(['reached: ', []])
  })

  test('a module cannot put invalid values into the page', async () => {
    await open('Forged')
    await inFrame('forged').getByText('Go').click()
    // The module sends 999 characters as its last message, and the card keeps 300. Messages from
    // one window arrive in order, so the earlier ones have been handled once this text shows.
    await expect.poll(() => errorOf('forged'), PATIENT).toBe('x'.repeat(300))
    // The height of 5000 was cut to 1200, and neither `NaN` nor the string '90' changed it
    // afterwards.
    expect(await heightOf('forged')).toBe(1200)
    // Only the first message has the right token, channel and shape. The nested arrays are small
    // to send, since each level refers twice to the same array, but written out as JSON they would
    // have 2 to the power of 60 innermost arrays.
    await expect
      .poll(() => saved('Forged').map(({ state, texts }) => [state, texts]), PATIENT)
      .toEqual([[{ real: 1 }, undefined]])
  })

  test('a module is stopped when it floods the page with messages', async () => {
    await open('Flood')
    await inFrame('healthy').getByText('Go').waitFor()
    await inFrame('flood').getByText('Go').click()
    await expect.poll(() => errorOf('flood'), PATIENT).toBe(LOAD_FAILED)
    await expectWorking('healthy')
  })

  test('a module cannot leave its document', async () => {
    await open('Leaving')
    await expect.poll(() => errorOf('at once'), PATIENT).toBe(LOAD_FAILED)
    // The second click finds its link only if the first one left the document in place.
    await inFrame('links').getByText('Away').click()
    await inFrame('links').getByText('Here').click()
    await inFrame('later').getByText('Go').click()
    await expect.poll(() => errorOf('later'), PATIENT).toBe(LOAD_FAILED)
    // Links within the document still work: the target lies below a margin of 1500 pixels, more
    // than the largest frame height of 1200, so the frame has to scroll.
    expect(
      await inFrame('links')
        .getByText('stays')
        .evaluate(() => scrollY),
    ).toBeGreaterThan(0)
    expect(foreignRequests.filter((path) => ['/link', '/ran'].includes(path))).toEqual([])

    // The card of a stopped module remains, and its button starts the module again.
    await moduleOf('later').getByRole('button', { name: 'Reload' }).click()
    await inFrame('later').getByText('Go').waitFor()
  })

  test('a module that never finishes its start is taken down, and its neighbours run', async () => {
    await open('Endless')
    // Typed while the endless module is still starting, to show that the page itself does not wait
    // for it.
    await typeAtEnd(' typed')
    await expect.poll(() => errorOf('endless'), PATIENT).toContain("The module didn't start")
    await expectWorking('healthy')
    await expectWorking('behind')
    // The frame element stays, but without an address it no longer runs the module.
    expect(await frameOf('endless').getAttribute('src')).toBeNull()
    expect(wiki.read(summaryRel('Endless'))).toContain('After typed')
  })

  test('a module that hangs after a click frees its neighbours when its code is edited', async () => {
    await open('Stuck')
    await inFrame('healthy').getByText('Go').waitFor()
    const address = await frameOf('healthy').getAttribute('src')
    await startEndlessLoop()
    await useToolbar('stuck', 'Edit code')
    // A new address means that the neighbour was started anew, apart from the loop. Its old
    // document might not answer a click.
    await expect.poll(() => frameOf('healthy').getAttribute('src'), PATIENT).not.toBe(address)
    await expectWorking('healthy')
  })

  test('a module that hangs does not hold up the modules of the next page', async () => {
    await open('Left')
    await startEndlessLoop()
    await open('Next')
    await expectWorking('healthy')
  })

  test('a module gets no key that the user types in the page, and every key after a click into it', async () => {
    await open('Thieves')
    await page.getByText('After').click()
    await page.keyboard.press('End')
    // Both modules must be running, or their attempts to take the focus would begin only after the
    // typing.
    await expect.poll(() => page.getByText('Loading module…').count(), PATIENT).toBe(0)
    // The modules ask for the focus every 50 ms, so a pause of 60 ms leaves time for an attempt
    // between two keys.
    await page.keyboard.type(' one', { delay: 60 })
    // The listener is added before the message is sent, so the blur cannot be missed. Opening the
    // dialog moves the focus to its button, and the blur of the page's window proves that the
    // focus was really lost before the test checks that it returns.
    await frameOf('thief').evaluate(async (frame: HTMLIFrameElement) => {
      const stolen = new Promise((resolve) => addEventListener('blur', resolve, { once: true }))
      frame.contentWindow?.postMessage('steal', '*')
      await stolen
    })
    await page.waitForFunction(() => document.activeElement?.matches('.page-text'))
    await page.keyboard.type(' two')
    await page.getByText('After one two').waitFor()

    await inFrame('thief').locator('input').click()
    // The other module keeps asking for the focus during these pauses, too, and must not get it
    // from the one the user clicked.
    await page.keyboard.type('mine', { delay: 150 })
    expect(await inFrame('thief').locator('input').inputValue()).toBe('mine')
  })

  test('a module does not open the browser’s own menu or trigger its shortcuts', async () => {
    await open('Keys')
    await inFrame('keys').locator('input').click()
    // The module reports only events whose default was already prevented when they reached its
    // document. So "a" and Control+a must keep their usual effect, while the others must not. The
    // context menu event has no key and is reported by its type.
    for (const key of ['a', 'Control+a', 'Control+w', 'Control+t', 'F5']) await page.keyboard.press(key)
    await inFrame('keys').locator('input').click({ button: 'right' })
    await expect
      .poll(() => inFrame('keys').locator('output').allTextContents())
      .toEqual(['w', 't', 'F5', 'contextmenu'])
  })
})

/**
 * These helpers stand below the tests because test bodies run only after the whole module has been
 * evaluated. They look the element up anew at each use, so they also find a frame that has been
 * replaced.
 */
const frameOf = (title: string) => page.locator(`iframe[title="${title}"]:visible`)
const inFrame = (title: string) => frameOf(title).contentFrame()
/**
 * Finds the card through its visible frame, so it matches nothing while that frame is hidden.
 */
const moduleOf = (title: string) => page.locator('.node-interactiveModule', { has: frameOf(title) })
const heightOf = (title: string) => frameOf(title).evaluate((frame) => frame.clientHeight)
/**
 * Runs inside the frame, where `innerHeight` is the frame's own height. An overflow of 0 means
 * that nothing needs scrolling.
 */
const heightAndOverflow = (title: string) =>
  inFrame(title)
    .locator('html')
    .evaluate(({ scrollHeight }) => [innerHeight, scrollHeight - innerHeight])
/**
 * Does not wait: without an alert the result is an empty string, so callers poll it. Several
 * alerts are joined with commas.
 */
const errorOf = async (title: string) => (await moduleOf(title).locator('[role=alert] > span').allTextContents()).join()

/** Returns the modules of a page, as its file holds them. */
const saved = (title: string) =>
  findModuleFences(wiki.read(summaryRel(title))).map(({ raw }) => parseModuleFence(raw)?.attrs ?? {})

/**
 * The paragraph carries the page's title, so seeing it means that the new page has replaced the
 * last one.
 */
async function open(title: string): Promise<void> {
  await wiki.open(title)
  await page.getByText(`Before ${title}`).waitFor()
}

async function startEndlessLoop(): Promise<void> {
  // The wait begins before the click, or the message could come too early to be heard. When this
  // function returns, the frame is about to loop and answers nothing more.
  const looping = page.waitForEvent('console', (message) => message.text() === 'looping')
  await inFrame('stuck').getByText('Go').click()
  await looping
}

async function typeAtEnd(text: string): Promise<void> {
  // The exact match works once per page, since the paragraph no longer reads just "After" when
  // text has been added.
  await page.getByText('After', { exact: true }).click()
  await page.keyboard.press('End')
  await page.keyboard.type(text)
}

async function useToolbar(title: string, label: string): Promise<void> {
  // The button gets the keyboard's focus, since a click needs the position of the frame, which a stuck one does not
  // tell.
  await moduleOf(title).getByRole('button', { name: label }).focus()
  await page.keyboard.press('Enter')
}

/**
 * The text arrives as a single paste, as from a user, not key by key. The click comes first
 * because the browser lets only a focused document write to the clipboard.
 */
async function paste(field: Locator, text: string): Promise<void> {
  await field.click()
  await page.evaluate((text) => navigator.clipboard.writeText(text), text)
  await page.keyboard.press('Control+v')
}

/** Types "12" and composes 你 before what the field holds. */
async function typeAndComposeAtStart(field: Locator): Promise<void> {
  await field.click()
  await page.keyboard.press('Control+Home')
  await page.keyboard.type('12')
  // Playwright's keyboard cannot compose, so the browser's own protocol does it: "n" and "ni" are
  // provisional, and `insertText` replaces them with the final character.
  const session = await page.context().newCDPSession(page)
  for (const text of ['n', 'ni'])
    await session.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  await session.send('Input.insertText', { text: '你' })
  await session.detach()
}

async function expectWorking(title: string): Promise<void> {
  await expect
    .poll(async () => {
      // A click that fails throws, and the poll tries again. The limit of 2 seconds leaves room
      // for several attempts within the 20, so a module that is just being restarted still passes.
      await inFrame(title).getByText('Go').click({ timeout: 2000 })
      return inFrame(title).getByText('works').count()
    }, PATIENT)
    .toBeGreaterThan(0)
}

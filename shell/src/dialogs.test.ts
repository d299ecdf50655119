import { appendFile, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runInNewContext } from 'node:vm'
import { expect, test } from 'vitest'
import { linuxDialogs } from './dialogs/linux.ts'
import { macDialogs } from './dialogs/macos.ts'
import type { Ending, RunProgram } from './dialogs/program.ts'
import type { Dialogs, OpenOptions, QuestionOptions } from './dialogs/types.ts'
import { windowsDialogs } from './dialogs/windows.ts'
import { createDialogs } from './dialogs.ts'

const question: QuestionOptions = {
  title: '--help & "书" $(id)',
  message: '<b>C:\\new</b> & \'x\'; _y_ `id`\n"$env:PATH"',
  okLabel: 'Delete a_b & c',
  cancelLabel: '-取消',
}
const opening: OpenOptions = {
  multiple: true,
  title: question.title ?? '',
  defaultPath: join(tmpdir(), 'no such folder', 'nor this', 'file.pdf'),
  filters: [
    { name: 'Books | (all)', extensions: ['epub', 'mp3'] },
    { name: 'Other', extensions: ['*'] },
  ],
}

/** Stands in for the system's programs and notes how they were started. */
function standIn(answer: (program: string) => Partial<Ending>) {
  const calls: Array<{ program: string; args: string[]; environment?: NodeJS.ProcessEnv | undefined }> = []
  const run: RunProgram = async (program, args, environment) => {
    calls.push({ program, args, environment })
    return { code: 0, output: '', errors: '', ...answer(program) }
  }
  return { calls, run }
}

const notInstalled = (program: string) => Object.assign(new Error(`spawn ${program} ENOENT`), { code: 'ENOENT' })
const withoutZenity = (dialogs: (run: RunProgram) => Dialogs) => (run: RunProgram) =>
  dialogs(async (program, ...rest) => {
    if (program === 'zenity') throw notInstalled(program)
    return run(program, ...rest)
  })

const strange = ['/b/-a\n|"b".pdf', '/b/书 é.PDF']
const base64 = (text: string) => Buffer.from(text).toString('base64')

test.each<[string, (run: RunProgram) => Dialogs, chosen: string, cancel: Partial<Ending>, failure: Partial<Ending>]>([
  ['zenity', linuxDialogs, `${strange.join('/./')}\n`, { code: 100 }, { code: 1, errors: 'no display' }],
  ['kdialog', withoutZenity(linuxDialogs), `${strange.join('\n')}\n`, { code: 1 }, { code: 134, errors: 'no display' }],
  ['osascript', macDialogs, `${JSON.stringify(strange)}\n`, { output: 'null\n' }, { code: 1, errors: 'no display' }],
  ['PowerShell', windowsDialogs, base64('C:\\书 é.pdf\nC:\\b.pdf'), {}, { code: 1, errors: 'no display' }],
])('%s: paths arrive whole, and a failure rejects', async (program, dialogsWith, chosen, cancel, failure) => {
  const paths = program === 'PowerShell' ? ['C:\\书 é.pdf', 'C:\\b.pdf'] : strange
  expect(await dialogsWith(standIn(() => ({ output: chosen })).run).open({ multiple: true })).toEqual(paths)

  const cancelled = dialogsWith(standIn(() => cancel).run)
  expect([await cancelled.open({}), await cancelled.save({}), await cancelled.ask(question)]).toEqual([[], null, false])

  const failing = dialogsWith(standIn(() => failure).run)
  await expect(failing.open({})).rejects.toThrow('no display')
  await expect(failing.save({})).rejects.toThrow('no display')
  await expect(failing.ask(question)).rejects.toThrow('no display')
})

test('zenity and kdialog get every text as one argument that they show as it is', async () => {
  const { calls, run } = standIn(() => ({}))
  const [zenity, kdialog] = [linuxDialogs(run), withoutZenity(linuxDialogs)(run)]
  await zenity.ask(question)
  await zenity.open(opening)
  await kdialog.ask(question)
  await kdialog.open(opening)
  expect(calls.map(({ program, args }) => [program, ...args])).toEqual([
    [
      'zenity',
      '--question',
      '--no-markup',
      `--text=${question.message}`,
      '--ok-label=Delete a__b & c',
      '--cancel-label=-取消',
      `--title=${question.title}`,
    ],
    [
      'zenity',
      '--file-selection',
      `--filename=${tmpdir()}/`,
      '--multiple',
      '--separator=/./',
      '--file-filter=Books / (all) | *.[eE][pP][uU][bB] *.[mM][pP]3',
      '--file-filter=Other | *',
      `--title=${question.title}`,
    ],
    [
      'kdialog',
      `--title=${question.title}`,
      '--yes-label=Delete a_b && c',
      '--no-label=-取消',
      `--yesno=<p style="white-space:pre-wrap">&lt;b>C:\\\\new&lt;/b> &amp; 'x'; _y_ \`id\`\n"$env:PATH"</p>`,
    ],
    [
      'kdialog',
      `--title=${question.title}`,
      '--multiple',
      '--separate-output',
      '--getopenfilename',
      '--',
      `${tmpdir()}/`,
      'Books    all  (*.epub *.mp3)\nOther (*)',
    ],
  ])
})

test.each([
  ['3.44.0', true],
  ['4.1.90', false],
])('zenity %s has to be told to ask before a file is replaced: %s', async (version, isTold) => {
  const { calls, run } = standIn(() => ({ output: `${version}\n` }))
  await linuxDialogs(run).save({})
  expect(calls.at(-1)?.args.includes('--confirm-overwrite')).toBe(isTold)
})

test('the script for macOS is fixed, takes its texts as data and tells a cancel from a failure', async () => {
  const shown: unknown[] = []
  let outcome: () => unknown = () => undefined
  const record =
    (command: string) =>
    (...args: unknown[]) => {
      shown.push([command, ...args])
      return outcome()
    }
  const app = {
    activate() {},
    chooseFile: record('chooseFile'),
    chooseFileName: record('chooseFileName'),
    displayDialog: record('displayDialog'),
  }
  const scripts = new Set<string>()
  const run: RunProgram = async (_program, args) => {
    const [script = '', request = ''] = args.slice(3)
    scripts.add(script)
    const globals = { Application: { currentApplication: () => app }, Path: (path: string) => `Path ${path}`, request }
    return { code: 0, output: runInNewContext(`${script}; run([request])`, globals), errors: '' }
  }
  const dialogs = macDialogs(run)

  expect(await dialogs.ask(question)).toBe(true)
  outcome = () => strange
  expect(await dialogs.open(opening)).toEqual(strange)
  outcome = () => strange[0]
  expect(await dialogs.save({ defaultPath: 'Feeds "1".opml' })).toBe(strange[0])
  outcome = () => {
    throw Object.assign(new Error('User canceled.'), { errorNumber: -128 })
  }
  expect([await dialogs.ask(question), await dialogs.open({}), await dialogs.save({})]).toEqual([false, [], null])
  outcome = () => {
    throw new Error('Not authorised')
  }
  await expect(dialogs.ask(question)).rejects.toThrow('Not authorised')

  const buttons = { buttons: [question.cancelLabel, question.okLabel], cancelButton: 1, defaultButton: 2 }
  const place = { defaultLocation: `Path ${tmpdir()}` }
  expect(shown.slice(0, 3)).toEqual([
    ['displayDialog', question.message, { withTitle: question.title, ...buttons }],
    ['chooseFile', { withPrompt: question.title, multipleSelectionsAllowed: true, ...place }],
    ['chooseFileName', { defaultName: 'Feeds "1".opml' }],
  ])
  expect(scripts.size).toBe(1)
})

test('the scripts for Windows are fixed and take their texts from the environment', async () => {
  const { calls, run } = standIn(() => ({}))
  const dialogs = windowsDialogs(run)
  await dialogs.ask(question)
  await dialogs.ask({ message: 'Sure?', okLabel: 'OK', cancelLabel: 'Cancel' })
  await dialogs.open(opening)
  const requests = calls.map(({ environment }) => JSON.parse(environment?.DIALOG_REQUEST ?? ''))
  expect(calls[0]?.args).toEqual(calls[1]?.args)
  expect(calls.some(({ args }) => args.join().includes('"'))).toBe(false)
  expect([requests[0], requests[2]]).toEqual([
    question,
    { title: question.title, folder: tmpdir(), multiple: true, filter: 'Books / (all)|*.epub;*.mp3|Other|*.*' },
  ])
})

test('without zenity and kdialog the error says what to install', async () => {
  const missing: RunProgram = async (program) => {
    throw notInstalled(program)
  }
  await expect(linuxDialogs(missing).ask(question)).rejects.toThrow('Please install zenity or kdialog')
})

test('prepared answers are taken in order until none is left', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quillmere-answers-'))
  const answersFile = join(folder, 'answers')
  try {
    await writeFile(answersFile, '["/a.pdf", "/b.pdf"]\n"/c.pdf"\nnull\ntrue\n')
    const dialogs = createDialogs({ answersFile })
    expect([
      await dialogs.open({}),
      await dialogs.open({}),
      await dialogs.save({}),
      await dialogs.ask(question),
    ]).toEqual([['/a.pdf', '/b.pdf'], ['/c.pdf'], null, true])
    await expect(dialogs.save({ title: 'Export' })).rejects.toThrow('No answer is left')
    await appendFile(answersFile, '"yes"\n')
    await expect(dialogs.ask(question)).rejects.toThrow('does not fit')
  } finally {
    await rm(folder, { recursive: true })
  }
})

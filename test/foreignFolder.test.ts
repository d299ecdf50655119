// A wiki folder that somebody else made, and a repository that lies in the wiki, run nothing unless the user allows it.

import { execFileSync } from 'node:child_process'
import { existsSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { homeWithWiki, showTopicsHome, startInHome } from './wikiWindow.ts'

const git = (folder: string, ...args: string[]) =>
  execFileSync('git', ['-C', folder, '-c', 'user.name=a', '-c', 'user.email=a', ...args], {
    encoding: 'utf8',
    stdio: 'pipe',
  })

test('git runs a program of the chosen folder only after a yes, and never one of a repository in it', async () => {
  const { home, root } = await homeWithWiki({
    files: { 'concepts/Lakes.md': 'Mine.\n', 'concepts/download/Theirs.md': 'A page of theirs.\n' },
  })
  const [folder, ran, innerRan] = ['friends', 'ran', 'inner-ran'].map((name) => join(home, name)) as [
    string,
    string,
    string,
  ]
  renameSync(root, folder)
  const inner = join(folder, 'concepts/download')
  for (const [repository, trace] of [
    [folder, ran],
    [inner, innerRan],
  ] as const) {
    git(repository, 'init')
    git(repository, 'commit', '--allow-empty', '-m', 'theirs')
    git(repository, 'config', 'core.fsmonitor', `touch '${trace}';`)
  }
  const wiki = await startInHome(home, { dialogAnswers: [folder, folder, true] })
  onTestFinished(() => wiki.app.stop())
  const { page } = wiki.app
  const main = await showTopicsHome(page)
  const unchosen = main.getByText(`${root} is no longer there`)
  const question = page.getByRole('alertdialog')

  await main.getByRole('button', { name: 'Choose wiki folder' }).click()
  await question.getByText(`touch '${ran}';`).waitFor()
  await question.getByRole('button', { name: 'No' }).click()
  await question.waitFor({ state: 'detached' })
  await unchosen.waitFor()
  expect([existsSync(ran), existsSync(join(folder, 'CLAUDE.md'))]).toEqual([false, false])

  await main.getByRole('button', { name: 'Choose wiki folder' }).click()
  await question.getByRole('button', { name: 'Use this folder' }).click()
  await unchosen.waitFor({ state: 'detached' })
  await wiki.open('Theirs')
  await page.getByText('A page of theirs.').waitFor()
  // The second commit would look into a repository that the first has recorded.
  for (const message of ['one', 'two'])
    await page.evaluate(([root, message]) => window.velto.invoke('wiki_commit', { root, message }), [
      folder,
      message,
    ] as const)
  expect([existsSync(ran), existsSync(innerRan), git(folder, 'ls-files', 'concepts')]).toEqual([
    true,
    false,
    'concepts/.gitkeep\nconcepts/Lakes.md\n',
  ])
})

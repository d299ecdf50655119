// Turns a folder into a wiki folder with a guide for agents and a folder for each kind of page. It only adds what is
// missing and updates a guide that nobody has edited, so it can run before every new page.

import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { realPathOf } from '../../files/realPathOf.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { GUIDE_REL, SEED_DIRS } from '../folders.ts'
import { folderFailure, writeFailure } from './failure.ts'
import { gitCommit } from './git.ts'
import { SEED_CLAUDE_EN } from './guide.en.ts'
import { SEED_CLAUDE } from './guide.zh.ts'
import { canonicalRoot, present, wikiRefusal } from './pathGuard.ts'
import { updateGuide } from './updateGuide.ts'

/** The guide is in Chinese unless `lang` is "en". */
export async function wikiSeed(root: string, lang?: string): Promise<void> {
  const folder = await canonicalRoot(root)
  const guide = join(folder, GUIDE_REL)
  await writeIfMissing(guide, lang === 'en' ? SEED_CLAUDE_EN : SEED_CLAUDE).catch((error) => {
    throw writeFailure(GUIDE_REL, error)
  })
  if (!wikiRefusal(folder, guide)) await updateGuide(guide)
  for (const dir of SEED_DIRS) {
    await seedDir(folder, dir).catch((error) => {
      throw folderFailure(dir, error)
    })
  }
  await gitCommit(folder, 'wiki: 初始化知识库骨架')
}

async function seedDir(root: string, dir: string): Promise<void> {
  await mkdir(join(root, dir), { recursive: true })
  // The file keeps the folder in git, which records no empty one.
  const keeper = realPathOf(join(root, dir, '.gitkeep'))
  if (!wikiRefusal(root, keeper)) await writeIfMissing(keeper, '')
}

/** Writes the file completely or not at all: an incomplete file would never be written again. */
async function writeIfMissing(path: string, text: string): Promise<void> {
  function lastCheck(): void {
    if (present(path)) throw new Error('Made meanwhile')
  }
  if (present(path)) return
  await replaceFile(path, text, { lastCheck }).catch((error) => {
    if (!present(path)) throw error
  })
}

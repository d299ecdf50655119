// Brings the guide of an existing wiki folder up to date, unless somebody has edited it.

import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { replaceFile } from '../../files/replaceFile.ts'
import type { UiLanguage } from '../../language.ts'
import { SEED_CLAUDE_EN } from './guide.en.ts'
import { SEED_CLAUDE } from './guide.zh.ts'

/** The guides of earlier versions, by the SHA-256 of their text. If you change a guide, add the one before. */
const FORMER_GUIDES: ReadonlyMap<string, UiLanguage> = new Map([
  ['2a0f6972b7c86cd77295b8fbadf4105b515d15ef36635ad0fa26089cead1f584', 'en'],
  ['a40d04011dbaf552b57659dbc93c136cf72756b28cf2fabe3b3c36c60f9b9c55', 'zh'],
  ['6361a118e5b66f2568e3987720b7da8f7f54789bc9b31ded5fddc0658eda9887', 'en'],
  ['69f8fbd34a487cc9e504137e174b47bb1191b6d004cc0d69789e52ffbe066540', 'zh'],
])

/** Never fails: an outdated guide is no reason to refuse a new page. */
export async function updateGuide(path: string, formerGuides = FORMER_GUIDES): Promise<void> {
  /** Returns undefined for a guide that was edited. */
  function languageIfUntouched(): UiLanguage | undefined {
    return formerGuides.get(createHash('sha256').update(readFileSync(path)).digest('hex'))
  }
  try {
    const language = languageIfUntouched()
    if (!language) return
    await replaceFile(path, { zh: SEED_CLAUDE, en: SEED_CLAUDE_EN }[language], {
      lastCheck() {
        if (!languageIfUntouched()) throw new Error('Edited meanwhile')
      },
    })
  } catch (error) {
    console.warn('[wiki] the guide was not brought up to date:', error)
  }
}

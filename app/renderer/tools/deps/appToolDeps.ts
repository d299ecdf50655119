// The tools' data in the application. Changes go through the stores and services that the screens use, so they show
// at once, pass the same checks and reach the wiki's history like the user's own.

import type { AppToolDeps } from '@quillmere/core/tools/toolDeps.ts'
import { currentUiLanguage } from '../../i18n/index.ts'
import { historyOf } from '../../wiki/wikiService.ts'
import { briefingDeps } from './briefingDeps.ts'
import { feedKeepingDeps, feedReadingDeps } from './feedDeps.ts'
import { importDeps, libraryDeps, passageDeps } from './libraryDeps.ts'
import { pageDeps } from './pageDeps.ts'
import { topicDeps } from './topicDeps.ts'
import { requireWikiRoot } from './wikiAccess.ts'

export const appToolDeps: AppToolDeps = {
  uiLanguage: async () => currentUiLanguage(),
  historyOf: async (rels) => historyOf(await requireWikiRoot(), [...rels]),
  ...libraryDeps,
  ...importDeps,
  ...passageDeps,
  ...feedReadingDeps,
  ...feedKeepingDeps,
  ...briefingDeps,
  ...pageDeps,
  ...topicDeps,
}

// Creates a topic's summary pages, each under a name that is still free.

import type { UiLanguage } from '@quillmere/core/language.ts'
import { OUTPUTS_DIR } from '@quillmere/core/wiki/folders.ts'
import { yamlListValue } from '@quillmere/core/wiki/yamlSubset.ts'
import { currentUiLanguage, i18n } from '../../i18n/index.ts'
import { firstFreeName } from '../pages/pageNames.ts'
import { createPageUnderFreeName, type NewPageAttribution } from '../pages/pageWrites.ts'
import { ensureDir } from '../wikiService.ts'

const UNTITLED_OUTPUT_NAMES: Readonly<Record<UiLanguage, string>> = { zh: '未命名总结', en: 'Untitled summary' }
export const LEGACY_UNTITLED_OUTPUT = '未命名文档'

export interface NewOutputOptions {
  /** The summary's name; untitled if absent. */
  name?: string | undefined
  body?: string | undefined
  attribution?: NewPageAttribution | undefined
}

/** Creates a summary and returns its path. `takenRels` are the paths of the index and of the tree. */
export async function createTopicOutput(
  root: string,
  topicTitle: string,
  takenRels: Iterable<string>,
  { name, body = '', attribution }: NewOutputOptions = {},
): Promise<string> {
  const taken = [...takenRels]
  await ensureDir(root, OUTPUTS_DIR)
  return createPageUnderFreeName(root, (failedRels) => nextOutputRel([...taken, ...failedRels], name), {
    content: outputFileContent(topicTitle) + body,
    attribution,
    failureMessage: i18n.t('topics:errors.createOutputFailed'),
  })
}

export function outputFileContent(topicTitle: string): string {
  return `---\ntopic: ${yamlListValue(topicTitle)}\n---\n\n`
}

export function nextOutputRel(takenRels: Iterable<string>, name = untitledOutputName()): string {
  const taken = new Set(takenRels)
  const relOf = (title: string) => `${OUTPUTS_DIR}/${title}.md`
  return relOf(firstFreeName(name, (title) => taken.has(relOf(title))))
}

export function untitledOutputName(language = currentUiLanguage()): string {
  return UNTITLED_OUTPUT_NAMES[language]
}

/** Returns true for the name of an untitled summary in either language, with or without a number. */
export function isUntitledOutputTitle(title: string): boolean {
  return [...Object.values(UNTITLED_OUTPUT_NAMES), LEGACY_UNTITLED_OUTPUT].includes(title.replace(/ \d+$/, ''))
}

// What the folder picker lists for a typed text, and which names a folder cannot be given.

import type { FeedFolder } from '../../feeds/feed.ts'
import { i18n } from '../../i18n/index.ts'

/**
 * Shares one set of values with the folder ids in the picker, so no folder may have this text as
 * its id.
 */
export const UNFILED_FOLDER_VALUE = '__unfiled__'
export const CREATE_FOLDER_VALUE = '__create__'

export interface FolderChoice {
  value: string
  /**
   * Null for the choice without a folder, whose `value` has to be a string all the same.
   */
  folderId: string | null
  name: string
}

export interface FolderPickerOptions {
  choices: FolderChoice[]
  canCreate: boolean
  /** The typed text, trimmed. */
  query: string
  /** What Enter chooses until the highlight is moved. */
  defaultValue: string
}

export function folderPickerOptions(folders: readonly FeedFolder[], typed: string): FolderPickerOptions {
  const query = typed.trim()
  const choices = allChoices(folders).filter(({ name }) => comparable(name).includes(comparable(query)))
  const exact = choices.find(({ name }) => comparable(name) === comparable(query))
  // With the folders "News Daily" and "News", typing "news" lists both but highlights "News".
  // Enter creates a folder only when nothing matches.
  const defaultValue = (exact ?? choices[0])?.value ?? CREATE_FOLDER_VALUE
  return { choices, canCreate: query !== '' && !exact, query, defaultValue }
}

/**
 * The translated name for no folder counts as taken too, as its null id differs from any
 * `renamedId`. The folder's own name is free, so changing only its case is allowed.
 */
export function isFolderNameTaken(folders: readonly FeedFolder[], renamedId: string, name: string): boolean {
  return allChoices(folders).some(
    (other) => other.folderId !== renamedId && comparable(other.name) === comparable(name),
  )
}

function allChoices(folders: readonly FeedFolder[]): FolderChoice[] {
  return [
    ...folders.map(({ id, name }) => ({ value: id, folderId: id, name })),
    { value: UNFILED_FOLDER_VALUE, folderId: null, name: i18n.t('feeds:unfiled') },
  ]
}

const comparable = (name: string) => name.trim().toLowerCase()

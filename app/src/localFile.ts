// Files that the user or a tool names by their path on this machine.

import { realpath } from 'node:fs/promises'
import { resolve } from 'node:path'
import { liesBelow } from '@quillmere/core/files/liesBelow.ts'
import { realPathOf } from '@quillmere/core/files/realPathOf.ts'
import { inLanguage } from '@quillmere/core/wiki/folder/failure.ts'
import { wikiRefusal } from '@quillmere/core/wiki/folder/pathGuard.ts'
import { WIKI_ROOT_KEY } from '@quillmere/core/wiki/folders.ts'
import { dbSelect } from './db/index.ts'
import { isUiEn } from './language.ts'

/**
 * Returns the file's real path. Fails for a file of the wiki folder that does not belong to the wiki: whoever made the
 * folder may have put a link to the user's private files there.
 */
export async function realLocalFile(path: string): Promise<string> {
  const real = await realpath(path)
  const [row] = await dbSelect<{ value: string }>('SELECT value FROM settings WHERE key = ?', [WIKI_ROOT_KEY])
  if (!row?.value) return real
  const root = realPathOf(row.value)
  const isInWiki = [row.value, root].some((folder) => liesBelow(folder, resolve(path)))
  const refusal = isInWiki ? wikiRefusal(root, real) : null
  if (refusal) throw inLanguage(refusal, isUiEn() ? 'en' : 'zh')
  return real
}

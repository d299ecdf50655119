/*
 * Checks that `explain` turns a missing native library and a denied folder into advice the user
 * can act on.
 */
import { requireKeyring } from '@quillmere/core/keychain/keychain.ts'
import { expect, test, vi } from 'vitest'
import { explain } from './startProblems.ts'

test('a Windows without the library of the key-ring package says what to install', async () => {
  vi.stubEnv('NAPI_RS_NATIVE_LIBRARY_PATH', '/nowhere')
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  const error = await requireKeyring().catch((reason) => reason)
  // Both translations contain this product name, so the match holds in either terminal language.
  // The platform mock must last until here, because `explain` reads it.
  expect(explain(error)).toMatch(/Visual C\+\+ Redistributable/)
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
})

test('whoever may not write to their configuration folder learns which folder it is', () => {
  const error = Object.assign(new Error('EACCES: permission denied'), { code: 'EACCES', path: '/home/ana/.config' })
  expect(explain(error)).toMatch(/^Quillmere .*\/home\/ana\/\.config.*[.。]$/)
})

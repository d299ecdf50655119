import { expect, test } from 'vitest'
import { brokenImports } from './importRule.ts'

function problemsIn(sources: Record<string, string>): string[] {
  return brokenImports({ files: Object.keys(sources), read: (file) => sources[file] ?? '' })
}

test('imports against the order are reported, whether by package name or by path', () => {
  expect(
    problemsIn({
      'core/src/a.ts': "import type { Shell } from '@quillmere/shell/shell.ts'",
      'shell/src/b.ts': "export { x } from '../../app/src/c.ts'",
      'app/src/c.ts': "import { y } from '@quillmere/core/a.ts'",
      'app/renderer/d.tsx': "const lazy = import('../src/c.ts')",
    }),
  ).toEqual([
    'core/src/a.ts imports shell/src/shell.ts: core may not use shell',
    'shell/src/b.ts imports app/src/c.ts: shell may not use app/src',
    'app/renderer/d.tsx imports app/src/c.ts: app/renderer may not use app/src',
  ])
})

test('a chain of imports that leads the interface to a module of Node is reported, unless it imports only types', () => {
  expect(
    problemsIn({
      'app/renderer/page.tsx':
        "import {\n  a,\n} from '@quillmere/core/a.ts'\nimport type { B } from '@quillmere/core/b.ts'",
      'core/src/a.ts': "import './deep.ts'",
      'core/src/deep.ts': "import { join } from 'node:path'",
      'core/src/b.ts': "import 'node:fs'",
    }),
  ).toEqual(['app/renderer/page.tsx draws in node:path through core/src/deep.ts'])
})

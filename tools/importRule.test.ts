/*
 * Runs `brokenImports` on small source trees held in memory, so no file is read from the disk.
 * Each test compares the whole list of problems, which makes a surplus line fail as well as a
 * missing one. The order counts too: folders without a place come first, then refused imports,
 * circles and modules of Node.
 */
import { expect, test } from 'vitest'
import { brokenImports } from './importRule.ts'

/**
 * The keys are the files of the tree. An imported file needs no entry to be refused, since its
 * path alone decides that.
 */
function problemsIn(sources: Record<string, string>): string[] {
  return brokenImports({ files: Object.keys(sources), read: (file) => sources[file] ?? '' })
}

// The import of core by app/src is allowed and therefore missing from the expected lines.
test('imports against the order are reported, whether by package name or by path', () => {
  expect(
    problemsIn({
      'core/src/a.ts': "import type { Shell } from '@quillmere/shell/shell.ts'",
      'shell/src/b.ts': "export { x } from '../../app/src/c.ts'",
      'app/src/c.ts': "import { y } from '@quillmere/core/a.ts'\nimport { z } from '@quillmere/mcp/e.ts'",
      'app/renderer/d.tsx': "const lazy = import('../src/c.ts')",
    }),
  ).toEqual([
    'core/src/a.ts imports shell/src/shell.ts: core may not use shell',
    'shell/src/b.ts imports app/src/c.ts: shell may not use app/src',
    'app/src/c.ts imports mcp/src/e.ts: app/src may not use mcp',
    'app/renderer/d.tsx imports app/src/c.ts: app/renderer may not use app/src',
  ])
})

// The import from topics to editor points downwards and passes. For notes only the folder is
// reported: without a rank, its import of db cannot be compared.
test('a folder may import those below it, not those above it, and each folder needs a place in the order', () => {
  expect(
    problemsIn({
      'app/renderer/topics/home.tsx': "import { Menu } from '../editor/Menu.tsx'",
      'app/renderer/editor/Editor.tsx': "import type { Home } from '../topics/home.tsx'",
      'app/renderer/wiki/index.ts': "const lazy = import('../assistant/chat.ts')",
      'app/renderer/wiki/index.test.ts': "import { mount } from '../documents/testing/mount.ts'",
      'app/renderer/notes/list.ts': "import { readSetting } from '../db/settings.ts'",
      'core/src/db/connection.ts': "export * from '../tools/refs.ts'",
    }),
  ).toEqual([
    'app/renderer/notes has no place in the order',
    'app/renderer/editor/Editor.tsx imports app/renderer/topics/home.tsx: topics stands above editor',
    'app/renderer/wiki/index.ts imports app/renderer/assistant/chat.ts: assistant stands above wiki',
    'app/renderer/wiki/index.test.ts imports app/renderer/documents/testing/mount.ts: documents stands above wiki',
    'core/src/db/connection.ts imports core/src/tools/refs.ts: tools stands above db',
  ])
})

// The walk begins at start.ts, but the reported circle is cut to begin at window.ts, the file that
// is met again.
test('files that import each other in a circle are reported, also when they import only types', () => {
  expect(
    problemsIn({
      'app/src/start.ts': "import './window.ts'",
      'app/src/window.ts': "import { menu } from './menu.ts'",
      'app/src/menu.ts': "import './keys.ts'\nimport type { Window } from './window.ts'",
      'app/src/keys.ts': '',
    }),
  ).toEqual(['a circle: app/src/window.ts → app/src/menu.ts → app/src/window.ts'])
})

// The type import of b.ts is not followed, so its node:fs goes unreported. The import spread over
// several lines is.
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

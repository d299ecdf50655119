// Rules for class names whose breach would not be noticed on the screen at once.

import { expect, test } from 'vitest'
import { cn } from './cn.ts'

test('a text size does not remove a text colour, and the later of two sizes wins', () => {
  expect(cn('text-ui text-ink-3', 'text-small')).toBe('text-ink-3 text-small')
  expect(cn('rounded-menu z-menu shadow-menu px-gutter', 'rounded-control z-dialog shadow-dialog px-2')).toBe(
    'rounded-control z-dialog shadow-dialog px-2',
  )
})

// Inside a module `accent` is a grey ground, so a kit component that used it would lose its colour there.
const usedByModules = import.meta.glob(
  [
    './{AlertDialog,Attachment,Badge,Breadcrumb,Button,Card,Collapsible,Command,ContextMenu,Dialog,DropdownMenu}.tsx',
    './{Input,Menu,Popover,Progress,ScrollArea,Select,Separator,Sheet,Spinner,Timeline,Toaster,Tooltip}.tsx',
    './classes.ts',
  ],
  { query: '?raw', import: 'default', eager: true },
)

test('components that modules use call the main colour `primary`', () => {
  const wrong = Object.entries(usedByModules).filter(([, source]) => /-accent(?![-\w])/.test(String(source)))
  expect([Object.keys(usedByModules).length, wrong.map(([file]) => file)]).toEqual([24, []])
})

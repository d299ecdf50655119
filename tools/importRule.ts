// Imports point one way. This finds those that do not, and everything that the interface would draw in from Node.

import { globSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/** For each area, the areas that it may import besides itself. */
const ALLOWED: Record<string, readonly string[]> = {
  shell: [],
  core: [],
  mcp: ['core'],
  agent: ['core', 'mcp'],
  'app/src': ['core', 'shell', 'mcp'],
  'app/renderer': ['core'],
}

const IMPORT = /^\s*(?:import|export)\b(?!\s+type\b)[^'"]*?['"]([^'"]+)['"]|\bimport\(\s*['"]([^'"]+)['"]/gm
const TYPE_IMPORT = /^\s*(?:import|export)\s+type\b[^'"]*?['"]([^'"]+)['"]/gm

export interface SourceTree {
  files: readonly string[]
  read(file: string): string
}

export function treeAt(root: string): SourceTree {
  const files = globSync(
    ['core', 'shell', 'mcp', 'agent', 'app/src', 'app/renderer'].map((area) => `${area}/**/*.{ts,tsx}`),
    {
      cwd: root,
      exclude: (name) => name.includes('node_modules'),
    },
  )
  return { files, read: (file) => readFileSync(join(root, file), 'utf8') }
}

export function brokenImports(tree: SourceTree): string[] {
  const problems: string[] = []
  for (const file of tree.files) {
    const area = areaOf(file)
    for (const target of [...importsOf(tree, file, IMPORT), ...importsOf(tree, file, TYPE_IMPORT)]) {
      const other = areaOf(target)
      if (other && other !== area && !ALLOWED[area ?? '']?.includes(other)) {
        problems.push(`${file} imports ${target}: ${area} may not use ${other}`)
      }
    }
  }
  return [...problems, ...nodeInInterface(tree)]
}

/** The interface runs in a page: nothing that it reaches, however far, may need Node or a disk. */
function nodeInInterface(tree: SourceTree): string[] {
  const problems: string[] = []
  const isTest = (file: string) => /\.test\.tsx?$/.test(file)
  const from = new Map(tree.files.filter((file) => areaOf(file) === 'app/renderer' && !isTest(file)).map((f) => [f, f]))
  for (const [file, origin] of from) {
    for (const target of importsOf(tree, file, IMPORT)) {
      if (target.startsWith('node:')) problems.push(`${origin} draws in ${target} through ${file}`)
      else if (tree.files.includes(target) && !from.has(target)) from.set(target, origin)
    }
  }
  return problems
}

/** Our own files by their path from the root, everything else by its name. */
function importsOf(tree: SourceTree, file: string, pattern: RegExp): string[] {
  return [...tree.read(file).matchAll(pattern)].map(([, named, loaded]) => {
    const target = named ?? loaded ?? ''
    const workspace = /^@quillmere\/(\w+)\/(.+)$/.exec(target)
    if (workspace) return `${workspace[1]}/src/${workspace[2]}`
    return target.startsWith('.') ? join(dirname(file), target).replaceAll('\\', '/') : target
  })
}

function areaOf(file: string): string | undefined {
  return Object.keys(ALLOWED).find((area) => file.startsWith(`${area}/`))
}

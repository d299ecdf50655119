// Imports point one way: between the areas, and from floor to floor inside the interface and the core. `brokenImports`
// finds those that do not, files that import each other in a circle, and imports that lead the interface to Node's
// modules. Where the order stands in the way of a simpler design, change it here and in ARCHITECTURE.md.

import { globSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/** The areas that each area may import besides itself. */
const ALLOWED: Record<string, readonly string[]> = {
  shell: [],
  core: [],
  mcp: ['core'],
  agent: ['core', 'mcp'],
  'app/src': ['core', 'shell'],
  'app/renderer': ['core'],
}

/** The name under which an order lists the files that lie directly in its tree. */
const SINGLE_FILES = '.'

/** The folders of each tree from the ground up, one floor a line. A folder imports only those before it. */
const ORDERS: Record<string, readonly string[]> = {
  'app/renderer': [
    ...['platform', 'db', 'i18n', 'styles', 'ui', 'module-runtime', 'widgets'],
    ...['library', 'wiki', 'feeds', 'navigation', 'tools'],
    ...['filing', 'assistant', 'editor', 'reader', 'map', 'documents'],
    ...['materials', 'topics', 'inbox', 'settings'],
    ...['selfCheck', 'shell', SINGLE_FILES],
  ],
  'core/src': [
    ...[SINGLE_FILES, 'testing', 'files'],
    ...['db', 'keychain', 'wiki', 'agent'],
    ...['fts', 'vector', 'commands', 'retrieval'],
    ...['tools'],
    ...['node', 'bridge'],
  ],
}

const IMPORT = /^\s*(?:import|export)\b(?!\s+type\b)[^'"=(]*?['"]([^'"]+)['"]|\bimport\(\s*['"]([^'"]+)['"]/gm
const TYPE_IMPORT = /^\s*(?:import|export)\s+type\b[^'"=]*?['"]([^'"]+)['"]/gm

export interface SourceTree {
  files: readonly string[]
  read(file: string): string
}

export function treeAt(root: string): SourceTree {
  const files = globSync(
    Object.keys(ALLOWED).map((area) => `${area}/**/*.{ts,tsx}`),
    { cwd: root, exclude: (name) => name.includes('node_modules') },
  )
  return {
    files: files.map((file) => file.replaceAll('\\', '/')).sort(),
    read: (file) => readFileSync(join(root, file), 'utf8'),
  }
}

export function brokenImports(tree: SourceTree): string[] {
  const imports = new Map(
    tree.files.map((file) => [file, [...importsOf(tree, file, IMPORT), ...importsOf(tree, file, TYPE_IMPORT)]]),
  )
  const refused = [...imports].flatMap(([file, targets]) =>
    targets.flatMap((target) => {
      const reason = whyRefused(file, target)
      return reason ? [`${file} imports ${target}: ${reason}`] : []
    }),
  )
  return [...foldersWithoutFloor(tree), ...refused, ...circles(imports), ...nodeInInterface(tree)]
}

function whyRefused(file: string, target: string): string | null {
  const [area, otherArea] = [areaOf(file), areaOf(target)]
  if (!area || !otherArea) return null
  if (area !== otherArea && !ALLOWED[area]?.includes(otherArea)) return `${area} may not use ${otherArea}`
  if (isForTests(target) && !isForTests(file)) return 'only tests may use it'
  const [place, otherPlace] = [placeOf(file), placeOf(target)]
  if (!place || !otherPlace || place.tree !== otherPlace.tree || place.rank < 0) return null
  return otherPlace.rank > place.rank ? `${otherPlace.folder} stands above ${place.folder}` : null
}

function foldersWithoutFloor(tree: SourceTree): string[] {
  const folders = tree.files
    .map(placeOf)
    .flatMap((place) => (place?.rank === -1 ? `${place.tree}/${place.folder}` : []))
  return [...new Set(folders)].map((folder) => `${folder} has no place in the order`)
}

/** Returns one line for each import that closes a circle. */
function circles(imports: ReadonlyMap<string, readonly string[]>): string[] {
  const found: string[] = []
  const done = new Set<string>()
  function visit(file: string, trail: readonly string[]): void {
    if (trail.includes(file)) found.push(`a circle: ${[...trail.slice(trail.indexOf(file)), file].join(' → ')}`)
    else if (!done.has(file)) {
      for (const target of new Set(imports.get(file))) visit(target, [...trail, file])
      done.add(file)
    }
  }
  for (const file of imports.keys()) visit(file, [])
  return found
}

/**
 * Returns one line for each chain of imports from the interface to a module of Node. The interface runs in a page:
 * nothing that it reaches, however far, may need Node or a disk.
 */
function nodeInInterface(tree: SourceTree): string[] {
  const problems: string[] = []
  const own = tree.files.filter((file) => areaOf(file) === 'app/renderer' && !isForTests(file))
  const from = new Map(own.map((file) => [file, file]))
  for (const [file, origin] of from) {
    for (const target of importsOf(tree, file, IMPORT)) {
      if (target.startsWith('node:')) problems.push(`${origin} draws in ${target} through ${file}`)
      else if (tree.files.includes(target) && !from.has(target)) from.set(target, origin)
    }
  }
  return problems
}

/**
 * Returns the imports of a file: our own files by their path from the root, packages by name. A query (`?raw`) is kept,
 * since it marks an asset.
 */
function importsOf(tree: SourceTree, file: string, pattern: RegExp): string[] {
  const code = tree.read(file).replace(/^\s*\/\/.*$/gm, '')
  return [...code.matchAll(pattern)].map(([, named, loaded]) => {
    const target = named ?? loaded ?? ''
    const workspace = /^@quillmere\/(\w+)\/(.+)$/.exec(target)
    if (workspace) return `${workspace[1]}/src/${workspace[2]}`
    return target.startsWith('.') ? join(dirname(file), target).replaceAll('\\', '/') : target
  })
}

function areaOf(file: string): string | undefined {
  return Object.keys(ALLOWED).find((area) => file.startsWith(`${area}/`))
}

/** The rank is -1 for a folder that the order does not name. */
function placeOf(file: string): { tree: string; folder: string; rank: number } | undefined {
  const [tree, order] = Object.entries(ORDERS).find(([root]) => file.startsWith(`${root}/`)) ?? []
  if (!tree || !order) return undefined
  const [first = '', ...below] = file.slice(tree.length + 1).split('/')
  const folder = below.length > 0 ? first : SINGLE_FILES
  return { tree, folder, rank: order.indexOf(folder) }
}

function isForTests(file: string): boolean {
  return /\.test\.tsx?$|\/testing\//.test(file)
}

// Builds and serves the two scripts that run inside a module's frame. The frame's content policy names each script, so
// each is one classic script with a build of its own, which runs only when one of its sources has changed.

import { mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { MODULE_BRIDGE_PATH, MODULE_RUNTIME_PATH } from '@quillmere/core/wikiModuleSpec.ts'
import { guardPage } from '@quillmere/shell/pageScripts.ts'
import { build, type Plugin, type Rolldown } from 'vite'

const APP = import.meta.dirname

/** The entry file of each script, by the path at which the script is served. */
const ENTRIES = {
  [MODULE_BRIDGE_PATH]: join(APP, 'renderer/module-runtime/bridge/interactiveModuleBridge.ts'),
  [MODULE_RUNTIME_PATH]: join(APP, 'renderer/module-runtime/react/reactRuntime.ts'),
}

/** Files that change a script without being imported by it. The lock file tells when a library has changed. */
const SETTINGS = ['moduleScripts.ts', '../shell/src/pageScripts.ts', '../package-lock.json'].map((file) =>
  join(APP, file),
)

interface BuiltScript {
  code: string
  /** Our own files from which the code was built. */
  sources: string[]
  startedAtMs: number
}

export function moduleScripts(): Plugin {
  return {
    name: 'module-scripts',
    configureServer(server) {
      for (const [path, entry] of Object.entries(ENTRIES)) {
        server.middlewares.use(path, (_request, response, next) => {
          response.setHeader('Access-Control-Allow-Origin', '*') // As the application's own server does.
          currentScript(entry).then(
            (code) => response.setHeader('Content-Type', 'text/javascript; charset=utf-8').end(code),
            next,
          )
        })
      }
    },
    async generateBundle() {
      for (const [path, entry] of Object.entries(ENTRIES))
        this.emitFile({ type: 'asset', fileName: path.slice(1), source: await currentScript(entry) })
    },
  }
}

async function currentScript(entry: string): Promise<string> {
  const cacheFile = join(APP, '.cache', `${basename(entry)}.json`)
  const cached = readCached(cacheFile)
  const isCurrent =
    cached?.sources.includes(entry) && cached.sources.every((file) => modifiedMs(file) < cached.startedAtMs)
  if (cached && isCurrent) return cached.code
  const built = await buildScript(entry)
  mkdirSync(dirname(cacheFile), { recursive: true })
  writeFileSync(cacheFile, JSON.stringify(built))
  return built.code
}

async function buildScript(entry: string): Promise<BuiltScript> {
  const startedAtMs = Date.now()
  const sources = [...SETTINGS]
  const listSources: Plugin = {
    name: 'list-sources',
    transform(_code, id) {
      if (!/^\0|node_modules/.test(id)) sources.push(join(id))
    },
  }
  const [result] = (await build({
    configFile: false,
    root: APP,
    logLevel: 'warn',
    plugins: [listSources],
    define: {
      'process.env.NODE_ENV': '"production"',
      GUARD_PAGE: `(${guardPage})`,
      ICON_SET_JSON: JSON.stringify(await iconSetJson()),
    },
    // JSX is compiled for production also under the development server: React's production build has no development
    // JSX.
    oxc: { jsx: { runtime: 'automatic', development: false } },
    build: {
      write: false,
      target: 'chrome140',
      lib: { entry, formats: ['iife'], name: 'unused' },
      // The libraries' "use client" means nothing here.
      rolldownOptions: { checks: { moduleLevelDirective: false } },
    },
  })) as [Rolldown.RolldownOutput]
  return { code: result.output[0].code, sources, startedAtMs }
}

/**
 * Returns each icon with all names under which it is exported, and the data from which the library's component draws
 * it.
 */
async function iconSetJson(): Promise<string> {
  const { icons, ...exported } = await import('lucide-react')
  const exportsOf = Map.groupBy(Object.entries(exported), ([, member]): unknown => member)
  const entries = Object.entries(icons).map(([name, icon]) => {
    const otherNames = (exportsOf.get(icon) ?? []).map(([other]) => other).filter((other) => other !== name)
    const { render } = icon as unknown as { render(props: object): { props: { icon: unknown } } }
    return [[name, ...otherNames], render({}).props.icon]
  })
  return JSON.stringify(entries)
}

function readCached(file: string): BuiltScript | null {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return null // Never built, or the last build was cut short.
  }
}

const modifiedMs = (file: string): number => statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? Infinity

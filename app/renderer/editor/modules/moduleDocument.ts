// Makes the one self-contained document that a module's frame loads: the module's own markup behind a content policy
// that allows no network, with every script handed to the bridge.
import {
  checkModuleHtml,
  MODULE_BRIDGE_PATH,
  MODULE_RUNTIME_PATH,
  type ModuleState,
  type ModuleTexts,
} from '@quillmere/core/wikiModuleSpec.ts'
import { currentUiLanguage, i18n } from '../../i18n/index.ts'
import { MODULE_ROOT_ID } from '../../module-runtime/protocol.ts'
import type { CompiledReactModule } from './reactModuleCompiler.ts'

export interface ModuleDocument {
  url: string
  dispose(): void
}

const MODULE_BRIDGE_SCRIPT_URL = new URL(MODULE_BRIDGE_PATH, location.href).href
const MODULE_RUNTIME_URL = new URL(MODULE_RUNTIME_PATH, location.href).href

const REMOVED_ELEMENTS = 'meta, base, iframe, frame, frameset, object, embed, link'

/**
 * The bridge measures the body, so the body must contain its floats and its children's margins. Of a React module it
 * measures the root, which margins at its ends would leave. Something as tall as its frame would make the frame grow
 * without end.
 */
const MODULE_FRAME_BASE_STYLE =
  'html{overflow-x:hidden}body{display:flow-root;margin:0;box-sizing:border-box;min-width:0}' +
  '*,::before,::after{box-sizing:border-box}img,svg,canvas{max-width:100%}' +
  `#${MODULE_ROOT_ID}>:first-child{margin-top:0!important}#${MODULE_ROOT_ID}>:last-child{margin-bottom:0!important}` +
  `#${MODULE_ROOT_ID} .min-h-screen{min-height:180px}`

const PROBLEM_TEXTS = {
  'too-large': 'editor:module.htmlTooLarge',
  'external-script': 'editor:module.externalScripts',
  'inline-handler': 'editor:module.inlineHandlers',
} as const

export function assertModuleHtml(html: string): void {
  const problem = checkModuleHtml(html)
  if (problem) throw new Error(i18n.t(PROBLEM_TEXTS[problem.kind]))
}

export function parseModuleHtml(html: string): Document {
  assertModuleHtml(html)
  return new DOMParser().parseFromString(html, 'text/html')
}

/** Loads the compiler on first use. */
export async function compileModuleCode(code: string): Promise<CompiledReactModule> {
  const { compileReactModule } = await import('./reactModuleCompiler.ts')
  return compileReactModule(code)
}

/** Builds the document of a module. For a React module, `html` is empty and `compiled` is given. */
export function buildModuleDocument(
  html: string,
  token: string,
  state: ModuleState,
  compiled?: CompiledReactModule,
  texts: ModuleTexts = {},
): ModuleDocument {
  // The root is not read from the parsed document's own properties: <form name="head"> would take the place of its
  // `head`.
  const root = Reflect.get(Document.prototype, 'documentElement', parseModuleHtml(html))
  const head = root.querySelector('head') as HTMLHeadElement
  for (const unwanted of root.querySelectorAll(REMOVED_ELEMENTS)) unwanted.remove()
  for (const script of root.querySelectorAll('script')) {
    if (script.getAttribute('type') !== 'application/json') script.replaceWith(sourceScript(script.textContent))
  }

  head.prepend(
    element('meta', { charset: 'utf-8' }),
    element('meta', { 'http-equiv': 'Content-Security-Policy', content: framePolicy(compiled !== undefined) }),
    element('style', {}, MODULE_FRAME_BASE_STYLE),
    scriptFrom(MODULE_BRIDGE_SCRIPT_URL, {
      'data-token': token,
      'data-state': JSON.stringify(state),
      'data-texts': JSON.stringify(texts),
      'data-lang': currentUiLanguage(),
    }),
  )
  if (compiled) {
    head.append(element('style', {}, compiled.css), scriptFrom(MODULE_RUNTIME_URL))
    root.querySelector('body')?.append(element('div', { id: MODULE_ROOT_ID }), sourceScript(compiled.code))
  }

  const url = URL.createObjectURL(new Blob([`<!doctype html>${root.outerHTML}`], { type: 'text/html' }))
  return { url, dispose: () => URL.revokeObjectURL(url) }
}

function framePolicy(withRuntime: boolean): string {
  return [
    "default-src 'none'",
    `script-src ${MODULE_BRIDGE_SCRIPT_URL}${withRuntime ? ` ${MODULE_RUNTIME_URL}` : ''} blob:`,
    "style-src 'unsafe-inline'",
    'img-src data: blob:',
    'font-src data:',
    "connect-src 'none'",
    "frame-src 'none'",
    "worker-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
  ].join('; ')
}

const sourceScript = (source: string): Element => scriptFrom(MODULE_BRIDGE_SCRIPT_URL, { 'data-source': source })

/** `crossorigin` lets the frame read the errors that the script throws. */
const scriptFrom = (src: string, data: Record<string, string> = {}): Element =>
  element('script', { src, crossorigin: '', ...data })

function element(name: string, attributes: Record<string, string>, text = ''): Element {
  const made = document.createElement(name)
  for (const [key, value] of Object.entries(attributes)) made.setAttribute(key, value)
  made.textContent = text
  return made
}

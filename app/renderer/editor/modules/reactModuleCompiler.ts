// Turns the TSX source of a React module into one script and one style sheet for its frame. This file draws in the
// transformer and the CSS compiler, so it is only ever loaded with `import()`.
import { MODULE_SOURCE_LIMIT, MODULE_TRANSFORM_OPTIONS, moduleByteLength } from '@quillmere/core/wikiModuleSpec.ts'
import { transform } from 'sucrase'
import { compile } from 'tailwindcss'
import preflightCss from 'tailwindcss/preflight.css?raw'
import defaultThemeCss from 'tailwindcss/theme.css?raw'
import { i18n } from '../../i18n/index.ts'
import APP_STYLESHEET_SOURCE from '../../styles/tokens.css?raw'

export interface CompiledReactModule {
  code: string
  css: string
}

export const MODULE_CODE_LIMIT = MODULE_SOURCE_LIMIT

/** The sources of the kit's components, which are read only for their class names. */
const KIT_COMPONENT_SOURCES = import.meta.glob<string>(
  [
    '../../ui/{AlertDialog,Attachment,Badge,Breadcrumb,Button,Calendar,Card,Checkbox,Collapsible,Command}.tsx',
    '../../ui/{ContextMenu,Dialog,Drawer,DropdownMenu,Input,InputGroup,Popover,Progress,ScrollArea,Select}.tsx',
    '../../ui/{Separator,Sheet,Sidebar,Skeleton,Switch,Textarea,Timeline,Toaster,Tooltip}.tsx',
    '../../ui/{IconButton.tsx,Menu.tsx,Spinner.tsx,classes.ts}',
  ],
  { query: '?raw', import: 'default', eager: true },
)
const KIT_CLASS_CANDIDATES = classCandidates(Object.values(KIT_COMPONENT_SOURCES).join('\n'))

const THEME_INLINE_BLOCK = /@theme inline\s*\{[^}]*\}/.exec(APP_STYLESHEET_SOURCE)?.[0] ?? ''
const ROOT_TOKENS_BLOCK = /:root\s*\{[^}]*\}/.exec(APP_STYLESHEET_SOURCE)?.[0] ?? ''
const SHEET = [defaultThemeCss, preflightCss, THEME_INLINE_BLOCK, ROOT_TOKENS_BLOCK, '@tailwind utilities;'].join('\n')
/** The colour of a bare `border`, which would otherwise be as black as the text. */
const BORDER_RULE = '*{border-color:var(--border)}'
const BODY_RULE =
  'body{padding:0 16px;background:var(--background);color:var(--foreground);font-family:ui-sans-serif,system-ui,sans-serif}'

/**
 * The number of compiled modules that are kept. A module is compiled for "Show", for its frame, and again at each
 * return to its page.
 */
const REMEMBERED_MODULES = 16
const compiledModules = new Map<string, CompiledReactModule>()

/**
 * Compiles a module. Fails for a source that is too large or has a syntax error. Its imports are only resolved when it
 * runs.
 */
export async function compileReactModule(source: string): Promise<CompiledReactModule> {
  const compiled = compiledModules.get(source) ?? (await compileSource(source))
  compiledModules.delete(source)
  compiledModules.set(source, compiled)
  for (const older of [...compiledModules.keys()].slice(0, -REMEMBERED_MODULES)) compiledModules.delete(older)
  return compiled
}

async function compileSource(source: string): Promise<CompiledReactModule> {
  if (moduleByteLength(source) > MODULE_CODE_LIMIT) throw new Error(i18n.t('editor:module.codeTooLarge'))
  const { code } = transform(source, { ...MODULE_TRANSFORM_OPTIONS, filePath: i18n.t('editor:module.virtualFile') })
  // A CSS compiler remembers every class that it has built, so modules cannot share one.
  const utilities = (await compile(SHEET)).build([...KIT_CLASS_CANDIDATES, ...classCandidates(source)])
  return { code: selfRunning(code), css: `${utilities}\n${BORDER_RULE}\n${BODY_RULE}` }
}

function classCandidates(source: string): string[] {
  return [...new Set(source.match(/[^\s"'`]+/g))]
}

/** Wraps the code so that it runs by itself. A line break follows it, since its last line may be a comment. */
function selfRunning(code: string): string {
  return `(() => {
  try {
    const module = { exports: {} };
    (function (module, exports, require) {${code}
    })(module, module.exports, QuillmereReactRuntime.requireModule);
    QuillmereReactRuntime.renderModule(module.exports);
  } catch (error) {
    window.dispatchEvent(new ErrorEvent("error", { message: error instanceof Error ? error.message : String(error) }));
  }
})();`
}

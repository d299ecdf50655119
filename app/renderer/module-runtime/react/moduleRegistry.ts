// Everything that a React module can import, under the names that its code uses.
import type { ModuleImport } from '@quillmere/core/wikiModuleSpec.ts'
import * as classVariants from 'class-variance-authority'
import * as clsx from 'clsx'
import * as react from 'react'
import * as jsxRuntime from 'react/jsx-runtime'
import * as reactDom from 'react-dom'
import * as reactDomClient from 'react-dom/client'
import * as sonner from 'sonner'
import * as tailwindMerge from 'tailwind-merge'
import * as alertDialog from '../../ui/AlertDialog.tsx'
import * as attachment from '../../ui/Attachment.tsx'
import * as badge from '../../ui/Badge.tsx'
import * as breadcrumb from '../../ui/Breadcrumb.tsx'
import * as button from '../../ui/Button.tsx'
import * as card from '../../ui/Card.tsx'
import * as collapsible from '../../ui/Collapsible.tsx'
import * as command from '../../ui/Command.tsx'
import * as contextMenu from '../../ui/ContextMenu.tsx'
import { cn } from '../../ui/cn.ts'
import * as dialog from '../../ui/Dialog.tsx'
import * as dropdownMenu from '../../ui/DropdownMenu.tsx'
import * as input from '../../ui/Input.tsx'
import * as popover from '../../ui/Popover.tsx'
import * as progress from '../../ui/Progress.tsx'
import * as scrollArea from '../../ui/ScrollArea.tsx'
import * as select from '../../ui/Select.tsx'
import * as separator from '../../ui/Separator.tsx'
import * as sheet from '../../ui/Sheet.tsx'
import { Toaster } from '../../ui/Toaster.tsx'
import * as tooltip from '../../ui/Tooltip.tsx'
import { EditableText } from './EditableText.tsx'
import { editableTimelineModule } from './editableTimeline.tsx'
import { getIconModule } from './iconModule.ts'
import { useModuleState } from './moduleHooks.ts'
import { runtimeTexts } from './runtimeTexts.ts'

const MODULE_REGISTRY: Record<ModuleImport, object> = {
  react,
  'react-dom': reactDom,
  'react-dom/client': reactDomClient,
  'react/jsx-runtime': jsxRuntime,
  get 'lucide-react'() {
    return getIconModule()
  },
  sonner,
  'class-variance-authority': classVariants,
  clsx,
  'tailwind-merge': tailwindMerge,
  '@/lib/utils': { cn },
  '@/lib/module-state': { useModuleState },
  '@/components/ui/editable-text': { EditableText },
  '@/components/reui/timeline': editableTimelineModule,
  '@/components/ui/alert-dialog': alertDialog,
  '@/components/ui/attachment': attachment,
  '@/components/ui/badge': badge,
  '@/components/ui/breadcrumb': breadcrumb,
  '@/components/ui/button': button,
  '@/components/ui/card': card,
  '@/components/ui/collapsible': collapsible,
  '@/components/ui/command': command,
  '@/components/ui/context-menu': contextMenu,
  '@/components/ui/dialog': dialog,
  '@/components/ui/dropdown-menu': dropdownMenu,
  '@/components/ui/input': input,
  '@/components/ui/popover': popover,
  '@/components/ui/progress': progress,
  '@/components/ui/scroll-area': scrollArea,
  '@/components/ui/select': select,
  '@/components/ui/separator': separator,
  '@/components/ui/sheet': sheet,
  '@/components/ui/tooltip': tooltip,
  '@/components/ui/sonner': { Toaster: ModuleToaster },
}

/** Toasts appear nearer to the edge than in the window: a short frame would cut them off. */
function ModuleToaster(props: sonner.ToasterProps) {
  return react.createElement(Toaster, { offset: 12, ...props })
}

let lastMissingComponent: string | null = null

/**
 * Returns the component that the module last looked for in vain, with its package: an icon that a model invented, say.
 */
export const missingComponent = () => lastMissingComponent

export function requireModule(specifier: string): object {
  if (!Object.hasOwn(MODULE_REGISTRY, specifier)) throw new Error(runtimeTexts().missingModule(specifier))
  const members = MODULE_REGISTRY[specifier as ModuleImport]
  // Compiled code takes a default import from `default` only when it finds this mark, and otherwise the whole object.
  return new Proxy('default' in members ? { ...members, __esModule: true } : members, {
    // A missing name does not fail here: a module may look for an icon and fall back on another.
    get(target, name) {
      if (!(name in target) && /^[A-Z]/.test(String(name))) lastMissingComponent = `${String(name)} (${specifier})`
      return Reflect.get(target, name)
    },
  })
}

// The whole icon set for modules, with each icon made when it is first asked for. Bundled as code, its two thousand
// components took longer to start than all the rest of the runtime.
import { createLucideIcon, Icon, type LucideIconData, LucideProvider, useLucideContext } from 'lucide-react'

/** The JSON of a list of `[names, data]`, an icon's own name first. The build puts it here (app/moduleScripts.ts). */
declare const ICON_SET_JSON: string

let iconModule: object | undefined

export function getIconModule(): object {
  iconModule ??= createIconModule()
  return iconModule
}

function createIconModule(): object {
  const icons = {}
  const members = { createLucideIcon, Icon, LucideProvider, useLucideContext, icons }
  for (const [names, data] of JSON.parse(ICON_SET_JSON) as Array<[[string, ...string[]], LucideIconData]>) {
    let icon: unknown
    const onFirstUse = { enumerable: true, get: () => (icon ??= createLucideIcon(data)) }
    Object.defineProperty(icons, names[0], onFirstUse)
    for (const name of names) Object.defineProperty(members, name, onFirstUse)
  }
  return members
}

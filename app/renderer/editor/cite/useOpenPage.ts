// Opens pages from inside the editor: as tabs in a document shell, which says how, and elsewhere in each caller's own
// way.

import { createContext, useContext } from 'react'
import type { OpenPageOptions } from '../nodes/nodeContext.ts'

export type OpenPage = (rel: string, options?: OpenPageOptions) => void

export const OpenPageContext = createContext<OpenPage | null>(null)

export function useOpenPage<Fallback extends OpenPage | null>(fallback: Fallback): OpenPage | Fallback {
  return useContext(OpenPageContext) ?? fallback
}

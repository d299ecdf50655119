// Draws the interface into the page. Nothing here waits for the main process, so the window is never empty for long.

import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
// First, so that every text and the page's language are there before anything is drawn.
import './i18n/index.ts'
import { installSelfCheck } from './selfCheck/selfCheck.ts'
import { AppErrorBoundary } from './shell/AppErrorBoundary.tsx'
import { AppShell } from './shell/AppShell.tsx'
import { makeStreamsIterable } from './shell/streamIteration.ts'
import { TooltipProvider } from './ui/index.ts'

installSelfCheck()
makeStreamsIterable()

createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <AppErrorBoundary>
      <TooltipProvider>
        <AppShell />
      </TooltipProvider>
    </AppErrorBoundary>
  </StrictMode>,
)

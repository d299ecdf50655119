// Draws the interface into the page. Nothing here waits for the main process, so the window is never empty for long.

import { StrictMode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
// This import comes first, so that every text and the page's language are there before anything is drawn.
import './i18n/index.ts'
import { answerEndings } from './platform/ending.ts'
import { installSelfCheck } from './selfCheck/selfCheck.ts'
import { AppErrorBoundary } from './shell/AppErrorBoundary.tsx'
import { AppShell } from './shell/AppShell.tsx'
import { makeStreamsIterable } from './shell/streamIteration.ts'
import { TooltipProvider } from './ui/index.ts'

answerEndings()
installSelfCheck()
makeStreamsIterable()

const root = createRoot(document.getElementById('root') as HTMLElement)
// React draws at once, while this script still runs: the browser keeps all code that has run by its end compiled for
// the next start.
flushSync(() =>
  root.render(
    <StrictMode>
      <AppErrorBoundary>
        <TooltipProvider>
          <AppShell />
        </TooltipProvider>
      </AppErrorBoundary>
    </StrictMode>,
  ),
)

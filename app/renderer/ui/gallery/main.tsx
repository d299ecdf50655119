// Every part of the kit in every state, in both languages, for those who use or change the kit.
// Served by the development server only, at /ui/gallery/gallery.html.

import { type ReactNode, StrictMode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { SegmentedControl, Toaster, TooltipProvider } from '../index.ts'
import { Controls } from './Controls.tsx'
import { Frame } from './Frame.tsx'
import { Overlays } from './Overlays.tsx'
import { Patterns } from './Patterns.tsx'
import { type Language, LanguageContext } from './text.ts'
import { Values } from './Values.tsx'

/**
 * Mounts the gallery and decides which page and language it shows. Both start from the address and
 * then live in state, changed by the two controls at the top; the language reaches the pages
 * through LanguageContext. The keys of this record serve as page names in the address and as
 * labels of the control.
 */
const pages: Record<string, () => ReactNode> = { Controls, Patterns, Values, Overlays, Frame }

function Gallery() {
  const address = new URLSearchParams(location.search)
  // Only the exact value 'en' gives English; a missing or different one gives Chinese.
  const [language, setLanguage] = useState<Language>(address.get('language') === 'en' ? 'en' : 'zh')
  const [page, setPage] = useState(address.get('page') ?? 'Controls')
  // A name that is not in the record shows Controls.
  const Page = pages[page] ?? Controls
  // Set on each render, so the document's language keeps up with the control.
  document.documentElement.lang = language === 'en' ? 'en' : 'zh-CN'
  // With bare in the address, whatever its value, the controls are left out.
  return (
    <LanguageContext value={language}>
      <TooltipProvider>
        {!address.has('bare') && (
          <div className="flex justify-between border-line border-b px-gutter py-2">
            <SegmentedControl
              label="Page"
              options={Object.keys(pages).map((name) => ({ value: name, label: name }))}
              value={page}
              onValueChange={setPage}
            />
            <SegmentedControl
              label="Language"
              options={[
                { value: 'zh', label: '中文' },
                { value: 'en', label: 'EN' },
              ]}
              value={language}
              onValueChange={setLanguage}
            />
          </div>
        )}
        <Page />
        <Toaster containerAriaLabel={language === 'en' ? 'Notices' : '通知'} />
      </TooltipProvider>
    </LanguageContext>
  )
}

createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <Gallery />
  </StrictMode>,
)

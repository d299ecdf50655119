// The font in which the user reads, loaded with the first text that is opened.

import { useEffect } from 'react'
import { useReaderSettingsStore } from '../../library/useReaderSettingsStore.ts'

export function useReaderSettings() {
  const { reader, loaded, load, update } = useReaderSettingsStore()
  useEffect(() => {
    if (!loaded) load().catch((error) => console.warn('[reader] the stored font cannot be read:', error))
  }, [loaded, load])
  return {
    settings: reader,
    setFontFamily: (fontFamily: string) => remember(update({ fontFamily })),
    setFontSize: (fontSize: number) => remember(update({ fontSize })),
  }
}

function remember(saving: Promise<void>): void {
  saving.catch((error) => console.warn('[reader] the font could not be saved:', error)) // the new font is shown all the same
}

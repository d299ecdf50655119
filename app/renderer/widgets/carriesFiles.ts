// Tells a drag of files from one of text, a link or a row of the application's own.

import type { DragEvent } from 'react'

export function carriesFiles({ dataTransfer }: DragEvent): boolean {
  return dataTransfer.types.includes('Files')
}

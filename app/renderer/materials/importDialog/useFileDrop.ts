// Takes files that are dropped on an element.

import { type DragEvent, useState } from 'react'
import type { BookSource } from '../../library/import/source.ts'
import { isDesktop } from '../../platform/index.ts'
import { carriesFiles } from '../../widgets/carriesFiles.ts'

export function useFileDrop(onFiles: (files: BookSource[]) => void) {
  const [isOver, setIsOver] = useState(false)
  function accept(event: DragEvent): void {
    if (!carriesFiles(event)) return
    // The browser allows a drop only where dragover is cancelled. Drags without files are left
    // alone, so a link can still land in the text field.
    event.preventDefault()
    setIsOver(true)
  }
  return {
    isOver,
    dropTarget: {
      onDragEnter: accept,
      onDragOver: accept,
      onDragLeave(event: DragEvent) {
        // The event also bubbles up from children. relatedTarget is the element being entered: if
        // it lies inside, the drag is still over the target; null counts as having left.
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setIsOver(false)
      },
      onDrop(event: DragEvent) {
        if (!carriesFiles(event)) return // a dropped link goes into the text field
        event.preventDefault()
        setIsOver(false)
        const files = [...event.dataTransfer.files].map(toSource)
        if (files.length > 0) onFiles(files)
      },
    },
  }
}

/**
 * On the desktop a source is known by its path; a browser page gives no path, so the File itself
 * goes along.
 */
function toSource(file: File): BookSource {
  return isDesktop()
    ? { type: 'path', path: window.velto?.pathForFile(file) ?? '' }
    : { type: 'file', file, path: file.name }
}

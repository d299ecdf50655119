// Keeps the unsaved text of one open page in the database until it has reached its file.

import { findKeptText, forgetKeptText, type KeptText, keepText } from './keptTexts.ts'

export interface TextKeeper {
  /** Returns whether unsaved text of this page is waiting in the database. */
  isKept(): boolean
  /** Finds the text that an earlier view of the page has left. */
  find(): Promise<KeptText | undefined>
  /** The view shows the text that it has found, and has to save or forget it. */
  takeOver(): void
  /** `base` is the version of the file that the text was made from. */
  keep(text: string, base: string): Promise<void>
  /** The text has reached its file, or nobody needs it any more. */
  forget(): void
}

/** `rel` changes when the page is renamed. */
export function createTextKeeper(page: { readonly root: string; readonly rel: string }): TextKeeper {
  let isKept = false
  return {
    isKept: () => isKept,
    find: () => findKeptText(page.root, page.rel),
    takeOver() {
      isKept = true
    },
    keep(text, base) {
      isKept = true
      return keepText({ root: page.root, rel: page.rel, text, base })
    },
    forget() {
      if (isKept) void forgetKeptText(page.root, page.rel)
      isKept = false
    },
  }
}

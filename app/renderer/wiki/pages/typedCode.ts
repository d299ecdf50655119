// The code of modules that the user typed and that no tool has read since. A tool replaces a module's code as a whole,
// so it must not do that to code that its caller cannot know.

import { findModuleFences, MODULE_FENCE_LANG, sourceInFence } from '@quillmere/core/wikiModuleFence.ts'

export const unreadTypedCode = new Set<string>()

/** Call this when the user's text `after` was written over `before`. */
export function noteTypedCode(before: string, after: string): void {
  const [old, now] = [codeIn(before), codeIn(after)]
  for (const code of old.difference(now)) unreadTypedCode.delete(code)
  for (const code of now.difference(old)) if (code !== '') unreadTypedCode.add(code)
}

function codeIn(text: string): Set<string> {
  return new Set(text.includes(MODULE_FENCE_LANG) ? findModuleFences(text).map(({ raw }) => sourceInFence(raw)) : [])
}

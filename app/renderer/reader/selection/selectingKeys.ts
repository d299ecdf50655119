// Follows a selection that the user makes or extends by keyboard, so that the actions beside it belong to its text.

/** Calls `finish` once when the user releases the key, if it is one that changes the selection. */
export function afterSelectingKey(event: KeyEvent, finish: () => void): void {
  if (!event.repeat && changesSelection(event)) window.addEventListener('keyup', finish, { once: true })
}

type KeyEvent = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'ctrlKey' | 'metaKey' | 'repeat'>

function changesSelection({ key, shiftKey, ctrlKey, metaKey }: KeyEvent): boolean {
  if (key.toLowerCase() === 'a') return ctrlKey || metaKey
  return shiftKey && /^(Arrow|Home|End|Page)/.test(key)
}

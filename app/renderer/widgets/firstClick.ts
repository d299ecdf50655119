// Some buttons are replaced by another in the same place as soon as they are pressed: Send by Stop, the Allow of one
// command by that of the next. The second click of a double click must not press what the user has not seen.

import type { MouseEvent } from 'react'

export function onFirstClick(act: () => void): (event: MouseEvent) => void {
  return ({ detail: clicks }) => {
    if (clicks <= 1) act()
  }
}

// Looks for a newer version once the window has settled.

import { useEffect } from 'react'
import { announceUpdate } from './announceUpdate.ts'
import { findAvailableUpdate, UPDATE_CHECK_DELAY_MS } from './updateService.ts'
import { useUpdateStore } from './useUpdateStore.ts'

export function useStartupUpdateCheck(): void {
  useEffect(() => {
    const timer = setTimeout(check, UPDATE_CHECK_DELAY_MS)
    // Stops a check that has not begun; one already running still announces its result.
    return () => clearTimeout(timer)
  }, [])
}

async function check(): Promise<void> {
  const update = await findAvailableUpdate()
  // Reads the store after the answer has come, so a postponement made during the check counts.
  if (update && !useUpdateStore.getState().postponed) announceUpdate(update)
}

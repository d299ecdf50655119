// Gives actions on a topic access to its tabs. Actions work on the files, and their Undo may run after the topic's view
// is closed. So they ask for the shell at the moment they need it, and do without it when the topic is not shown.

import { useLayoutEffect } from 'react'
import type { ShellActions } from '../../documents/shellProps.ts'

export interface TopicRef {
  root: string
  rel: string
}

let shown: { topic: TopicRef; shell: ShellActions } | null = null

export function shellOf({ root, rel }: TopicRef): ShellActions | undefined {
  return shown?.topic.root === root && shown.topic.rel === rel ? shown.shell : undefined
}

/** Returns false when the tab's text could not be saved and the user chose to keep it open. */
export async function closeTab(topic: TopicRef, rel: string): Promise<boolean> {
  return (await shellOf(topic)?.closeRel(rel)) ?? true
}

export function useShownShell(topic: TopicRef, shell: ShellActions): void {
  useLayoutEffect(() => {
    shown = { topic, shell }
    return () => {
      shown = null
    }
  }, [topic, shell])
}

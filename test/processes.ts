// Finds and kills the processes of one application that a test has started, and no others.

import { globSync, readFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import type { LaunchedApplication } from './application.ts'

/** Returns every process whose command line or environment names the folder. */
export function processesIn(home: string): number[] {
  const mentions = (file: string) => {
    try {
      return readFileSync(file, 'latin1').includes(home)
    } catch {
      return false // the process has ended meanwhile
    }
  }
  return globSync('/proc/[0-9]*')
    .filter((dir) => mentions(`${dir}/cmdline`) || mentions(`${dir}/environ`))
    .map((dir) => Number(dir.slice('/proc/'.length)))
}

/** Kills all processes of the application in the same moment, so that none can tidy up after another. */
export async function killApplication({ process: main, home, ended }: LaunchedApplication): Promise<void> {
  // The descendants come first: searching by folder takes longer than a run of git, which would then escape.
  for (let left = freezeFamily(Number(main.pid)); left.length > 0; left = processesIn(home)) {
    for (const pid of left) signal(pid, 'SIGKILL')
    await sleep(20)
  }
  await ended
}

/** Pauses the process and all its descendants. Returns their ids. */
function freezeFamily(pid: number): number[] {
  signal(pid, 'SIGSTOP')
  return [pid, ...childrenOf(pid).flatMap(freezeFamily)]
}

function childrenOf(pid: number): number[] {
  try {
    return (readFileSync(`/proc/${pid}/task/${pid}/children`, 'latin1').match(/\d+/g) ?? []).map(Number)
  } catch {
    return [] // the process has ended meanwhile
  }
}

function signal(pid: number, name: NodeJS.Signals): void {
  try {
    process.kill(pid, name)
  } catch {
    // The process has ended meanwhile.
  }
}

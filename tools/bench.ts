// Prints how fast the program is on this machine, each figure beside its limit.
// Usage: npm run bench [part of a name]

import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { assistantHostSpeed } from './bench/assistantHost.ts'
import { bridgeSpeed } from './bench/bridge.ts'
import { browsingSpeed } from './bench/browsing.ts'
import { chatPanelSpeed } from './bench/chatPanel.ts'
import { checkFeedsSpeed } from './bench/checkFeeds.ts'
import { editorSpeed } from './bench/editor.ts'
import { editPageSpeed } from './bench/editPage.ts'
import { epubTextSpeed } from './bench/epubText.ts'
import { feedsSpeed } from './bench/feeds.ts'
import { fullLibrarySpeed } from './bench/fullLibrary.ts'
import { importSpeed } from './bench/import.ts'
import { librarySpeed } from './bench/library.ts'
import { managingSpeed } from './bench/managing.ts'
import { mapDrawingSpeed } from './bench/mapDrawing.ts'
import { mapLayoutSpeed } from './bench/mapLayout.ts'
import { markdownSpeed } from './bench/markdown.ts'
import type { Measurement } from './bench/measurement.ts'
import { migrationSpeed } from './bench/migrations.ts'
import { moduleSpeed } from './bench/modules.ts'
import { passageSearchSpeed } from './bench/passageSearch.ts'
import { readerSpeed } from './bench/reader.ts'
import { reviewSpeed } from './bench/review.ts'
import { startSpeed } from './bench/start.ts'
import { tabSpeed } from './bench/tabs.ts'
import { topicPageSpeed } from './bench/topicPage.ts'
import { topicsHomeSpeed } from './bench/topicsHome.ts'
import { wikiFolderSpeed } from './bench/wikiFolder.ts'
import { wikiIndexSpeed } from './bench/wikiIndex.ts'
import { workbenchSpeed } from './bench/workbench.ts'
import { buildInterface } from './interfaceBuild.ts'
import { canHaveKeyRing, hasSessionBus, withKeyRing } from './keyRing.ts'
import { startScreen } from './screen.ts'

/**
 * The keys are what the argument is matched against, and their order is the order of the runs.
 * Case counts: `map` runs mapLayout and mapDrawing, while `feeds` runs feeds but not checkFeeds.
 */
const BENCHMARKS = {
  start: startSpeed,
  fullLibrary: fullLibrarySpeed,
  bridge: bridgeSpeed,
  import: importSpeed,
  epubText: epubTextSpeed,
  migrations: migrationSpeed,
  library: librarySpeed,
  reader: readerSpeed,
  markdown: markdownSpeed,
  editor: editorSpeed,
  tabs: tabSpeed,
  chatPanel: chatPanelSpeed,
  topicPage: topicPageSpeed,
  home: topicsHomeSpeed,
  workbench: workbenchSpeed,
  index: wikiIndexSpeed,
  browsing: browsingSpeed,
  passages: passageSearchSpeed,
  mapLayout: mapLayoutSpeed,
  mapDrawing: mapDrawingSpeed,
  review: reviewSpeed,
  wikiFolder: wikiFolderSpeed,
  feeds: feedsSpeed,
  checkFeeds: checkFeedsSpeed,
  managing: managingSpeed,
  modules: moduleSpeed,
  assistantHost: assistantHostSpeed,
  editPage: editPageSpeed,
}

// Without a session bus the whole script runs again in a child process that has one. The child
// must find that bus, or it would start a child in turn.
if (!hasSessionBus() && canHaveKeyRing()) runInSession()
else await measure()

async function measure(): Promise<void> {
  buildInterface()
  const screen = await startScreen()
  // Covers a benchmark that throws, when the last line of this function is never reached. After a
  // normal run `stop` is called twice.
  process.once('exit', screen.stop)
  // Set before any benchmark runs, since the processes they start inherit it.
  process.env.DISPLAY = screen.display
  const wanted = process.argv[2] ?? ''
  for (const [name, run] of Object.entries(BENCHMARKS)) {
    if (!name.includes(wanted)) continue
    // One benchmark ends before the next begins, so they don't slow each other down.
    for (const measurement of await run()) {
      const { name, limit } = measurement
      const [value, unit] = amountOf(measurement)
      // The value is compared before it is rounded: 1000.4 ms prints as 1000 and is still OVER a
      // limit of 1000. An overrun is only printed and leaves the exit code alone.
      const verdict = limit === undefined ? '' : `${value <= limit ? 'within' : 'OVER'} ${limit} ${unit}`
      console.log(`${name.padEnd(64)}${value.toFixed(value < 10 ? 2 : 0).padStart(8)} ${unit}  ${verdict}`)
    }
  }
  screen.stop()
}

function amountOf({ milliseconds, megabytes, percent = 0 }: Measurement): [value: number, unit: string] {
  // Compared with undefined, so that a time of 0 stays a time. Megabytes come next, and a
  // measurement with neither counts as a percentage.
  if (milliseconds !== undefined) return [milliseconds, 'ms']
  return megabytes === undefined ? [percent, '%'] : [megabytes, 'MB']
}

function runInSession(): void {
  const dir = mkdtempSync(join(tmpdir(), 'quillmere-bench-'))
  // Passes on the script's path and its arguments, so the child runs the same selection of
  // benchmarks.
  const [program = '', ...args] = withKeyRing(dir, [process.execPath, ...process.argv.slice(1)])
  // The child's figures go straight to this output. Its own error stream is dropped, and its
  // descriptor 3 leads to this process's error stream instead.
  const { status } = spawnSync(program, args, { stdio: ['ignore', 'inherit', 'ignore', 2] })
  rmSync(dir, { recursive: true, force: true })
  // The status is null when the child was ended by a signal or didn't start, which counts as a
  // failure.
  process.exitCode = status ?? 1
}

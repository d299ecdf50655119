// How long the migrations of the database take: once for a new user, and at every start after that.

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { migrate } from '@quillmere/core/db/migrate.ts'
import { openNodeSqlite } from '@quillmere/core/db/node.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'

const RUNS = 9

export async function migrationSpeed(): Promise<Measurement[]> {
  const dir = mkdtempSync(join(tmpdir(), 'quillmere-bench-'))
  const fresh: number[] = []
  const upToDate: number[] = []
  for (let run = 0; run < RUNS; run++) {
    const db = openNodeSqlite(join(dir, `${run}.db`))
    // The same call is timed twice on one connection, and the order of the two lists gives it its
    // meaning: the first finds an empty database, the second one that is up to date. A new file
    // for each run keeps the first case true nine times.
    for (const results of [fresh, upToDate]) {
      const start = performance.now()
      await migrate(db)
      results.push(performance.now() - start)
    }
    // Closed before the folder is removed, since Windows refuses to delete a file that is open.
    db.close()
  }
  rmSync(dir, { recursive: true, force: true })
  return [
    { name: 'an empty database to the newest schema', milliseconds: median(fresh), limit: 150 },
    { name: 'the schema check of an up-to-date database', milliseconds: median(upToDate), limit: 10 },
  ]
}

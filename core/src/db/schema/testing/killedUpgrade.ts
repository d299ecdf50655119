// For schema.test.ts: upgrades the database at a path, and is killed while the given migration is half done.

import { migrate } from '../../migrate.ts'
import { MIGRATIONS } from '../../migrations.ts'
import { openNodeSqlite } from '../../node.ts'

const [path = '', version] = process.argv.slice(2)
const last = MIGRATIONS.find((migration) => migration.version === Number(version))
if (!last) throw new Error(`No migration v${version}`)

const db = openNodeSqlite(path)
await migrate({
  ...db,
  async execute(sql, params) {
    if (!sql.includes(last.sql)) return db.execute(sql, params)
    const statements = sql.split(';')
    await db.execute(`${statements.slice(0, statements.length / 2).join(';')};`)
    process.kill(process.pid, 'SIGKILL')
    throw new Error('Still alive')
  },
})

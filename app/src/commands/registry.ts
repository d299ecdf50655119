// The commands that the interface can run by name. Each is one row in the table `Commands` and one call here, made
// when its module loads:
//
//   registerCommand('get_api_key', { provider: text }, ({ provider }) => getApiKey(provider))

import type { CommandName, Commands } from '@quillmere/core/bridge/commands.ts'
import { type Fields, record } from '../arguments.ts'
import { enqueue } from '../db/index.ts'
import { tr } from '../language.ts'

type Arguments<K extends CommandName> = Commands[K]['args']
type Result<K extends CommandName> = Commands[K]['result']

/** The function that runs a command. If the row's result is null, it need not return anything. */
export type Handler<K extends CommandName> = (
  args: Arguments<K>,
) => Result<K> | Promise<Result<K>> | (null extends Result<K> ? void | Promise<void> : never)

const commands = new Map<string, (args: unknown) => unknown>()

/** `fields` checks each argument as it arrives, so the handler can rely on the row's types. */
export function registerCommand<K extends CommandName>(
  name: K,
  fields: Fields<Arguments<K>>,
  handler: Handler<K>,
): void {
  const check = record<Arguments<K>>(fields)
  commands.set(name, (args) => handler(check(args, name)))
}

export async function runCommand<K extends CommandName>(name: K, args?: Arguments<K>): Promise<Result<K>> {
  const run = commands.get(name)
  if (!run) {
    throw new Error(
      tr(`当前桌面版还不支持这个操作（${name}）`, `This desktop build doesn't support this operation yet (${name})`),
    )
  }
  return ((await run(args ?? {})) ?? null) as Result<K>
}

/** Runs the body of a command that uses the database as one job, with no other statement in between. */
export const db2 = enqueue

// Setup of all tests. By itself `vi.waitFor` gives up after one second, in which a busy machine may not even start a
// process. Here it waits as long as `expect.poll` does.

import { vi } from 'vitest'

const PATIENCE_MS = 20_000
const { waitFor } = vi

vi.waitFor = (callback, options = PATIENCE_MS) => waitFor(callback, options)

import { defaultExclude, defineConfig } from 'vitest/config'
import { LINUX_ONLY_TESTS } from './tools/linuxOnlyTests.ts'

/** A test that hangs is a fault; one that is slow on a busy machine is not. */
const testTimeout = 60_000
const expect = { poll: { timeout: 20_000 } }
const patientWaits = 'tools/patientWaits.ts'

const exclude = [...defaultExclude, ...(process.platform === 'linux' ? [] : LINUX_ONLY_TESTS)]

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'node',
          setupFiles: [patientWaits],
          exclude,
          testTimeout,
          expect,
          include: [
            'core/**/*.test.ts',
            'shell/**/*.test.ts',
            'mcp/**/*.test.ts',
            'agent/**/*.test.ts',
            'app/src/**/*.test.ts',
            'tools/**/*.test.ts',
          ],
        },
      },
      {
        test: {
          name: 'interface',
          setupFiles: [patientWaits],
          testTimeout,
          expect,
          include: ['app/renderer/**/*.test.{ts,tsx}'],
          environment: 'jsdom',
          // Node's own localStorage would stand before the page's.
          execArgv: ['--no-webstorage'],
        },
      },
      {
        test: {
          name: 'window',
          exclude,
          include: ['test/**/*.test.ts'],
          testTimeout,
          expect,
          hookTimeout: testTimeout,
          setupFiles: [patientWaits, 'test/ownScreen.ts'],
          // These tests run after the rest, and few at a time: each is a whole browser, and only five can have a
          // loopback server.
          maxWorkers: 3,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})

import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'node',
          include: [
            'core/**/*.test.ts',
            'shell/**/*.test.ts',
            'agent/**/*.test.ts',
            'app/src/**/*.test.ts',
            'tools/**/*.test.ts',
          ],
        },
      },
      {
        test: {
          name: 'interface',
          include: ['app/renderer/**/*.test.{ts,tsx}'],
          environment: 'jsdom',
          // Node's own localStorage would stand before the page's.
          execArgv: ['--no-webstorage'],
        },
      },
      {
        test: {
          name: 'window',
          include: ['test/**/*.test.ts'],
          testTimeout: 30_000,
          hookTimeout: 60_000,
          fileParallelism: true,
        },
      },
    ],
  },
})

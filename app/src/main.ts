// The entry of the main process. The browser needs most of a start's time, so it is started first and everything
// else loads while it boots.

import { bootBrowser } from '@quillmere/shell/boot.ts'
import { profileDir } from './profileDir.ts'

/** True for a development build. `npm start` runs the real application. */
const isDev = process.argv.includes('--dev')
const DEV_URL = isDev ? process.env.VELTO_RENDERER_URL : undefined

try {
  const booted = await bootBrowser({
    profileDir: profileDir(),
    width: 1280,
    height: 900,
    devServer: DEV_URL,
    debugPort: isDev ? process.env.VELTO_DEBUG_PORT : undefined,
  })
  if (booted) {
    const { runApplication } = await import('./application.ts')
    await runApplication(booted, { isDev })
  }
  process.exit(0)
} catch (error) {
  const { exitCodeFor, explain } = await import('./startProblems.ts')
  console.error(explain(error))
  process.exit(exitCodeFor(error))
}

// The entry of the main process. The browser needs most of a start's time, so it is started first and everything
// else loads while it boots.

import { serviceAddresses } from '@quillmere/core/services.ts'
import { startShell } from '@quillmere/shell/shell.ts'
import { exposeBridge } from './bridge.ts'
import { profileDir } from './profileDir.ts'
import { exitCodeFor, explain } from './startProblems.ts'

/** A development build; `npm start` runs the application proper. */
const isDev = process.argv.includes('--dev')
const DEV_URL = isDev ? process.env.VELTO_RENDERER_URL : undefined

try {
  const shell = await startShell({
    profileDir: profileDir(),
    width: 1280,
    height: 900,
    expose: exposeBridge,
    exposed: serviceAddresses(process.env),
    development: isDev,
    devServer: DEV_URL,
    debugPort: isDev ? process.env.VELTO_DEBUG_PORT : undefined,
    dialogAnswers: isDev ? process.env.VELTO_DIALOG_ANSWERS : undefined,
  })
  // Without a shell the application runs already, and its window has just come forward.
  if (shell) {
    const { runApplication } = await import('./application.ts')
    await runApplication(shell, { isDev })
  }
  process.exit(0)
} catch (error) {
  console.error(explain(error))
  process.exit(exitCodeFor(error))
}

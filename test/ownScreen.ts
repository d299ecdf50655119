// Gives each file of window tests a screen of its own. On a shared one, a window that opens takes the focus from the
// others, which closes their menus and ends their compositions; and all of them would share one clipboard.

import { afterAll } from 'vitest'
import { startScreen } from '../tools/screen.ts'

const screen = await startScreen()
process.env.DISPLAY = screen.display
afterAll(screen.stop)

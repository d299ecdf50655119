// Loading a module registers its commands. Each is named here once, so the registry is complete before the window opens.

import './keys.ts'
import './database.ts'

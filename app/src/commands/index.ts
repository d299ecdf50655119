// Loading a module registers its commands. Each is named here once, so the registry is complete before the window opens.

import './keys.ts'
import './database.ts'
import './library.ts'
import './wiki.ts'
import '../toolBridge.ts'
import '../localServer/commands.ts'
import '../relay/commands.ts'
import '../transcribe/commands.ts'
import './agent.ts'
import '../agentAttachments.ts'
import '../articleImages.ts'
import '../zhihu.ts'

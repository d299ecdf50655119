// Creates a session of the runtime. The runtime could find prompts, skills, tools and settings by itself, in the wiki
// and in the user's home folder: it gets only ours.

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { AgentSession } from '@earendil-works/pi-coding-agent'
import type { HostStartOptions } from '@quillmere/core/agent/protocol.ts'
import { realPathOf } from '@quillmere/core/files/realPathOf.ts'
import type { UiLanguage } from '@quillmere/core/language.ts'
import { attachmentsDir, piAgentDir, sessionsDir } from '@quillmere/core/paths.ts'
import { wikiRefusal } from '@quillmere/core/wiki/folder/pathGuard.ts'
import type { ToolPorts } from '@quillmere/mcp/dispatch.ts'
import { askUserTool } from './askUser.ts'
import { bashTool } from './bashTool.ts'
import { cutAnswersExtension } from './cutAnswers.ts'
import { createFsTools, hasRipgrep } from './fsTools.ts'
import { guardExtension } from './guard.ts'
import { createModelRegistry, createSettings, findModel } from './models.ts'
import { promptExtension, systemPrompt } from './prompt.ts'
import { DEFAULT_SKILLS_DIR, loadAgentRuntime } from './runtime.ts'
import { openSession } from './sessions.ts'
import { createVeltoTools, type OnLateChange } from './tools.ts'
import { appContextSource, userContextExtension } from './userContext.ts'
import type { Waits } from './waits.ts'

interface SessionSetup extends Pick<HostStartOptions, 'session' | 'allowBash'> {
  model: string
  apiKey: string
  /** The real path of the wiki folder. */
  wikiRoot: string
  lang: UiLanguage
  ports: ToolPorts
  waits: Waits
  onLateChange: OnLateChange
}

/**
 * This order is also the order in which the model gets the files.
 */
const RULES_FILES = ['CLAUDE.md', 'AGENTS.md']

/**
 * The order of the first steps matters. Loading the runtime sets its environment switches before
 * its modules are imported, and the registry must exist before the model and the settings, which
 * both look up the catalogue in it. A model that the catalogue lacks makes findModel throw, before
 * any chat is created or opened.
 */
export async function createRuntimeSession(setup: SessionSetup): Promise<AgentSession> {
  const { wikiRoot: cwd, lang, ports, waits, allowBash } = setup
  const runtime = await loadAgentRuntime()
  const modelRuntime = await createModelRegistry(runtime, setup.apiKey)
  const model = findModel(modelRuntime, setup.model)
  const settingsManager = createSettings(runtime, modelRuntime)
  const agentDir = piAgentDir()
  const skillsDir = realPathOf(DEFAULT_SKILLS_DIR)
  // The same list goes to the guard and to the file tools, so both judge a path by the same
  // folders.
  const readRoots = [skillsDir, realPathOf(attachmentsDir())]

  const resourceLoader = new runtime.DefaultResourceLoader({
    cwd,
    agentDir,
    settingsManager,
    noExtensions: true,
    noSkills: true,
    noPromptTemplates: true,
    noThemes: true,
    noContextFiles: true,
    extensionFactories: [
      guardExtension({ cwd, readRoots, bashAllowed: allowBash, confirmBash: waits.confirmBash, lang }),
      userContextExtension(appContextSource(ports), lang),
      cutAnswersExtension(),
      promptExtension(lang),
    ],
    additionalSkillPaths: [skillsDir],
    systemPrompt: systemPrompt(lang),
    appendSystemPrompt: [],
    // Replaces what the loader found with the wiki's own rules files, read from disk whenever the
    // loader calls this.
    agentsFilesOverride: () => ({ agentsFiles: readRulesFiles(cwd) }),
  })
  // Must finish before createAgentSession, which is handed this loader with its contents.
  await resourceLoader.reload()

  // A new chat gets its file in our folder of sessions. An existing one goes through openSession,
  // which rejects a path outside that folder.
  const sessionManager =
    setup.session === 'new'
      ? runtime.SessionManager.create(cwd, sessionsDir())
      : await openSession(setup.session.open, cwd)
  // Bash depends on allowBash twice: here the tool is left out, and the guard above is told the
  // same value. Change both together.
  const customTools = [
    ...createFsTools(runtime, { cwd, readRoots, withGrep: hasRipgrep(agentDir, process.env) }),
    ...createVeltoTools(lang, ports, setup.onLateChange),
    askUserTool(waits.ask, lang),
    ...(allowBash ? [bashTool(runtime, cwd)] : []),
  ]
  // The names are taken from customTools, so a tool added to that list is enabled without a second
  // entry. A tool of the runtime that is not named here stays off.
  const { session } = await runtime.createAgentSession({
    cwd,
    agentDir,
    modelRuntime,
    model,
    thinkingLevel: 'high',
    tools: customTools.map(({ name }) => name),
    customTools,
    resourceLoader,
    sessionManager,
    settingsManager,
  })
  return session
}

/** Reads both of the wiki's rules files, where the runtime would read only one. Links are not followed. */
function readRulesFiles(wikiRoot: string): Array<{ path: string; content: string }> {
  // wikiRefusal returns null for a path that is allowed, and a refused path is dropped without an
  // error.
  const paths = RULES_FILES.map((name) => join(wikiRoot, name)).filter((path) => !wikiRefusal(wikiRoot, path))
  // Each path yields one entry or none, so a wiki with only AGENTS.md gives a list of one. A file
  // that cannot be read for another reason is skipped in the same way.
  return paths.flatMap((path) => {
    try {
      return [{ path, content: readFileSync(path, 'utf8') }]
    } catch {
      // The file is missing: most wikis have only one of the two.
      return []
    }
  })
}

// Finds a browser of the Chromium family on the user's machine and starts it as an application window.

import { type ChildProcess, spawn } from 'node:child_process'
import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { basename, delimiter, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { systemLanguages } from './languages.ts'
import { DevTools } from './pipe.ts'

export interface BrowserOptions {
  executable: string
  /** The folder of the browser's own profile. */
  profileDir: string
  /** What the first window shows. */
  url: string
  width: number
  height: number
  /** Rules in the browser's own syntax, as in "MAP a.localhost:80 127.0.0.1:8080". */
  resolverRules?: readonly string[]
  flags?: readonly string[]
}

export interface Browser {
  readonly process: ChildProcess
  readonly tools: DevTools
  /** Resolves when the browser has ended, for whatever reason. */
  readonly ended: Promise<void>
  /** Asks the browser to end, and insists when it does not. */
  close(): Promise<void>
}

const PATIENCE_MS = 3000

const FLAGS = [
  '--test-type', // hides the bar that warns about the resolver rule
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-sync',
  '--disable-background-networking',
  '--disable-component-update',
  // The browser looks for updates of its components in spite of the flag above.
  '--component-updater=url-source=about:blank',
  // The browser asks its maker's server which account is logged in. It never connects to this port.
  '--gaia-url=http://127.0.0.1:9',
  '--disable-domain-reliability',
  '--disable-client-side-phishing-detection',
  '--metrics-recording-only',
  '--no-pings',
  '--no-service-autorun',
  '--disable-breakpad',
  '--disable-crash-reporter',
  '--disable-session-crashed-bubble',
  '--hide-crash-restore-bubble',
  '--disable-background-mode',
  // Edge can start itself anew on Windows, and would lose the pipe.
  '--edge-skip-compat-layer-relaunch',
  '--do-not-de-elevate',
  '--password-store=basic',
  '--use-mock-keychain',
  '--autoplay-policy=no-user-gesture-required',
  `--disable-features=${[
    'Translate',
    'TranslateUI',
    'MediaRouter',
    'OptimizationHints',
    'AutofillServerCommunication',
    'HttpsUpgrades',
    'HttpsFirstBalancedModeAutoEnable',
    'GlobalMediaControls',
    'PasswordManagerOnboarding',
    'LocalNetworkAccessChecks',
    'NetworkTimeServiceQuerying',
    'PreconnectToSearch',
    // Contacts the company behind the name server over the web as soon as the server's address is known.
    'DnsOverHttpsUpgrade',
    // Keeps the first page after a start from using the scripts that earlier starts have compiled.
    'BackgroundResourceFetch',
    // Starts a second page process beside the one that the window waits for.
    'SpareRendererForSitePerProcess',
  ].join(',')}`,
]

/** The host from which the browser fetches missing dictionaries. Behind a proxy, blocking it has no effect. */
const DICTIONARIES = 'redirector.gvt1.com'

const GRAPHICS_DEVICES = ['/dev/dri', '/dev/nvidiactl', '/dev/dxg']

type Preferences = { [name: string]: Preferences | boolean | number | string | string[] }

const PREFERENCES: Preferences = {
  // The browser does not offer to remember what is typed here, API keys above all.
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  // The browser looks up no host and connects to none ahead of time. Otherwise a link that the pointer rests on, or a
  // hint in a module, carries words out in the name of a host.
  net: { network_prediction_options: 2 },
  // Linux has no spell checker for the browser, which would fetch a dictionary once the user types a word. The list of
  // dictionaries counts as empty only when the older setting for a single one is empty as well.
  ...(process.platform === 'linux' && { spellcheck: { dictionaries: [], dictionary: '' } }),
}

export function findBrowser(): string | undefined {
  return findBrowsers().next().value
}

/** Yields the preferred browser first, and searches only as far as the caller asks. */
export function* findBrowsers(): Generator<string, undefined> {
  const found = new Set<string>()
  for (const path of candidates()) {
    // One program can have several names and folders on Linux.
    if (!isExecutable(path) || found.has(realpathSync(path))) continue
    found.add(realpathSync(path))
    yield path
  }
}

function candidates(): string[] {
  switch (process.platform) {
    case 'darwin': {
      const names = ['Google Chrome', 'Chromium', 'Microsoft Edge', 'Brave Browser']
      return names.flatMap((name) =>
        ['/Applications', join(homedir(), 'Applications')].map((dir) =>
          join(dir, `${name}.app/Contents/MacOS/${name}`),
        ),
      )
    }
    case 'win32': {
      const { ProgramFiles, 'ProgramFiles(x86)': ProgramFilesX86, LOCALAPPDATA } = process.env
      const roots = [ProgramFiles, ProgramFilesX86, LOCALAPPDATA].filter((root) => root !== undefined)
      const programs = [
        'Google/Chrome/Application/chrome.exe',
        'Chromium/Application/chrome.exe',
        'Microsoft/Edge/Application/msedge.exe',
        'BraveSoftware/Brave-Browser/Application/brave.exe',
      ]
      return programs.flatMap((program) => roots.map((root) => join(root, program)))
    }
    default: {
      const names = [
        'chromium',
        'chromium-browser',
        'google-chrome-stable',
        'google-chrome',
        'microsoft-edge-stable',
        'microsoft-edge',
        'brave-browser',
        'brave',
      ]
      const dirs = (process.env.PATH ?? '').split(delimiter).filter((dir) => dir !== '')
      return names.flatMap((name) => dirs.map((dir) => join(dir, name)))
    }
  }
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** Returns true also for the script by which some distributions start the browser of the Snap store. */
export function isSnap(executable: string): boolean {
  const program = realpathSync(executable)
  return basename(program) === 'snap' || /^#!.*\/snap\//s.test(readFileSync(program, 'latin1'))
}

export function startBrowser(options: BrowserOptions): Browser {
  prepareProfile(options.profileDir)
  const flags = [
    ...FLAGS,
    '--remote-debugging-pipe',
    `--user-data-dir=${options.profileDir}`,
    `--window-size=${options.width},${options.height}`,
    `--host-resolver-rules=${[...(options.resolverRules ?? []), `MAP ${DICTIONARIES} ~NOTFOUND`].join(',')}`,
    ...(process.platform === 'linux' ? linuxFlags() : []),
    ...(options.flags ?? []),
    `--app=${options.url}`,
  ]
  // The browser gets a process group of its own, so that after a Control+C in the terminal the main process can still
  // close it in order.
  const child = spawn(options.executable, flags, {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    detached: process.platform !== 'win32',
  })
  const ended = new Promise<void>((resolve) => {
    child.once('exit', () => resolve())
    child.once('error', () => resolve())
  })
  const tools = new DevTools(child.stdio[3] as Writable, child.stdio[4] as Readable)
  return {
    process: child,
    tools,
    ended,
    async close() {
      const insist = setTimeout(() => child.kill('SIGKILL'), PATIENCE_MS)
      await Promise.all([tools.send('Browser.close').catch(() => child.kill()), ended])
      clearTimeout(insist)
    },
  }
}

function linuxFlags(): string[] {
  const languages = systemLanguages(process.env)
  return [
    // Without its language pack, which is a separate package, the browser assumes that every user reads English.
    ...(languages.length > 0 ? [`--accept-lang=${languages}`] : []),
    // The network gets no process of its own, which saves a start. On other systems it has one, with a sandbox.
    '--enable-features=NetworkServiceInProcess2',
    // Without a graphics card the browser would try one driver after the other before it draws in software.
    ...(GRAPHICS_DEVICES.some(existsSync) ? [] : ['--disable-gpu']),
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ]
}

/** Writes our preferences into the profile, also into one that an earlier version has made. */
function prepareProfile(profileDir: string): void {
  const file = join(profileDir, 'Default', 'Preferences')
  const preferences = readPreferences(file)
  if (!apply(PREFERENCES, preferences)) return
  mkdirSync(join(profileDir, 'Default'), { recursive: true, mode: 0o700 })
  writeFileSync(`${file}.new`, JSON.stringify(preferences), { mode: 0o600 })
  renameSync(`${file}.new`, file)
}

function readPreferences(file: string): Preferences {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return {} // A first start, or a damaged file, which the browser would throw away.
  }
}

/** Sets the wanted preferences. Returns whether that has changed anything. */
function apply(wanted: Preferences, preferences: Preferences): boolean {
  const changes = Object.entries(wanted).map(([name, value]) => {
    const present = preferences[name]
    if (isGroup(value) && isGroup(present)) return apply(value, present)
    preferences[name] = structuredClone(value)
    return JSON.stringify(present) !== JSON.stringify(value)
  })
  return changes.includes(true)
}

const isGroup = (value: Preferences[string] | undefined): value is Preferences =>
  typeof value === 'object' && !Array.isArray(value)

// The tests that run only where `npm test` can give them an invisible screen and a key ring of their own. Elsewhere
// they would open windows over the user's work, and write to the user's real key ring. `hostileModel.test.ts` needs
// links, a shell and the list of processes in /proc. Windows leaves out more: tests that need /bin/sh, links,
// signals or paths that begin with a slash.

const NOT_ON_WINDOWS = [
  'app/src/agentAttachments.test.ts',
  'app/src/ipc.test.ts',
  'app/src/protocol.test.ts',
  'app/src/updates/macUpdater.test.ts',
  'app/src/updates/updater.test.ts',
  'app/src/updates/windowsUpdater.test.ts',
  'core/src/db/schema/schema.test.ts',
  'shell/src/dialogs.test.ts',
  'shell/src/shell.test.ts',
  'tools/keyRing.test.ts',
]

export const LINUX_ONLY_TESTS = [
  'test/**',
  'agent/src/hostileModel.test.ts',
  'app/src/agentHost.test.ts',
  'core/src/keychain/keychain.test.ts',
  'shell/src/dialogs/zenity.test.ts',
  ...(process.platform === 'win32' ? NOT_ON_WINDOWS : []),
]

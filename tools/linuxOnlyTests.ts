// The tests that run only where `npm test` can give them an invisible screen and a key ring of their own. Elsewhere
// they would open windows over the user's work, and write to the user's real key ring. `hostileModel.test.ts` needs
// links, a shell and the list of processes in /proc.

export const LINUX_ONLY_TESTS = [
  'test/**',
  'agent/src/hostileModel.test.ts',
  'app/src/agentHost.test.ts',
  'core/src/keychain/keychain.test.ts',
  'shell/src/dialogs/zenity.test.ts',
]

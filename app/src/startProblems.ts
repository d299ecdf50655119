// Explains on the terminal, in one sentence, why the application could not start, and chooses the exit code.

import { inspect } from 'node:util'
import { KEYRING_UNAVAILABLE } from '@quillmere/core/keychain/keychain.ts'
import type { BothLanguages } from '@quillmere/core/language.ts'
import { systemLanguages } from '@quillmere/shell/languages.ts'

/** The explanations by the `code` of the error that ended the start. */
const EXPLANATIONS: Record<string, BothLanguages & { exitCode: number }> = {
  NO_SCREEN: {
    exitCode: 3,
    zh: 'Quillmere 需要图形界面才能打开窗口：请在桌面会话里启动，或先设置 DISPLAY。',
    en: 'Quillmere needs a screen to open its window: start it in a desktop session, or set DISPLAY first.',
  },
  NO_BROWSER: {
    exitCode: 4,
    zh: 'Quillmere 需要 Chromium、Chrome、Edge 或 Brave 来显示窗口：请先安装其中一个，再重新启动。',
    en: 'Quillmere shows its window with Chromium, Chrome, Edge or Brave: install one of them, then start again.',
  },
  BROWSER_ENDED: {
    exitCode: 4,
    zh: '浏览器刚启动就退出了：请重新启动；如果还是这样，请改用 Chromium、Chrome、Edge 或 Brave 中的另一个。',
    en: 'The browser ended right after its start: start again, and if that does not help, install another one of Chromium, Chrome, Edge and Brave.',
  },
  SNAP_ENDED: {
    exitCode: 4,
    zh: '浏览器刚启动就退出了。它是 Snap 安装的，可能读不了隐藏文件夹：请改用普通安装包安装的 Chromium 或 Chrome。',
    en: 'The browser ended right after its start. Installed as a Snap, it may be barred from hidden folders: install Chromium or Chrome as an ordinary package instead.',
  },
  ENOSPC: {
    exitCode: 6,
    zh: '磁盘已满，Quillmere 无法启动：请先腾出一些空间，再重新启动。',
    en: 'The disk is full, so Quillmere cannot start: free some space, then start again.',
  },
  EACCES: {
    exitCode: 6,
    zh: 'Quillmere 无法使用 {path}：请为当前用户加上那里的写入权限，再重新启动。',
    en: 'Quillmere has no access to {path}: give your user account the right to write there, then start again.',
  },
  NOT_ANSWERING: {
    exitCode: 7,
    zh: 'Quillmere 已在运行，但既不显示窗口，也没有退出：请结束它的进程，再重新启动。',
    en: 'Quillmere is running already, but neither shows its window nor ends: end its process, then start again.',
  },
  NO_KEY_RING: { exitCode: 5, ...KEYRING_UNAVAILABLE },
  NO_RUNTIME_LIBRARY: {
    exitCode: 5,
    zh: 'Quillmere 需要 Microsoft Visual C++ Redistributable（x64）才能使用系统的密钥环：请先安装，再重新启动。',
    en: 'Quillmere needs the Microsoft Visual C++ Redistributable (x64) to use the key ring: install it, then start again.',
  },
}

/** Returns one sentence in the terminal's language. For an unexpected error, returns all its details. */
export function explain(error: unknown): string {
  const language = systemLanguages(process.env)[0]?.startsWith('zh') ? 'zh' : 'en'
  const path = (error as { path?: string } | null)?.path ?? ''
  return explanationOf(error)?.[language].replace('{path}', () => path) ?? inspect(error)
}

export function exitCodeFor(error: unknown): number {
  return explanationOf(error)?.exitCode ?? 1
}

function explanationOf(error: unknown) {
  // A new Windows lacks the library that the key ring's package is linked to.
  const lacksLibrary = process.platform === 'win32' && String(error).includes('native binding')
  return EXPLANATIONS[lacksLibrary ? 'NO_RUNTIME_LIBRARY' : ((error as { code?: string } | null)?.code ?? '')]
}

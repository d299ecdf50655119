// Every tool call passes here before it runs. A refusal goes to the model as the call's failure, and says what to
// use instead.

import type { ExtensionFactory } from '@earendil-works/pi-coding-agent'
import type { UiLanguage } from '@quillmere/core/language.ts'
import type { ToolArgs } from '@quillmere/core/tools/args.ts'
import { pick } from '@quillmere/core/tools/toolError.ts'
import { asRecord, str } from './content.ts'
import { expandToAbsolute, isReadable, type ReadableFolders } from './readRoots.ts'

export interface GuardOptions extends ReadableFolders {
  bashAllowed: boolean
  /** The language of the refusals, which the user can unfold in the chat. */
  lang?: UiLanguage
  confirmBash?(command: string): Promise<boolean>
}

const FS_READ_TOOLS = ['read', 'grep', 'find', 'ls']
const BLOCKED_BUILTIN_TOOLS = ['bash', 'powershell', 'write', 'edit']

export const BASH_DENIED = '用户没有允许执行这条命令。不要换个写法再试，在回复里说明你想做什么、为什么需要它。'
const BASH_DENIED_EN =
  'The user did not allow this command. Do not try it again in other words; say in your reply what you want to do and why you need it.'

export function guardExtension(options: GuardOptions): ExtensionFactory {
  return (runtime) => {
    runtime.on('tool_call', async ({ toolName, input }) => {
      const args = asRecord(input)
      const reason = checkToolCall(toolName, args, options)
      if (reason) return { block: true, reason }
      if (toolName !== 'bash') return undefined
      const isConfirmed = (await options.confirmBash?.(String(args.command ?? ''))) === true
      return isConfirmed ? undefined : { block: true, reason: options.lang === 'en' ? BASH_DENIED_EN : BASH_DENIED }
    })
  }
}

/** Returns the refusal, or null if the call may run. A shell command then still needs the user's confirmation. */
export function checkToolCall(toolName: string, input: ToolArgs, options: GuardOptions): string | null {
  const { lang = 'zh' } = options
  if (toolName === 'bash' && options.bashAllowed) return null
  if (BLOCKED_BUILTIN_TOOLS.includes(toolName)) {
    return pick(lang, {
      zh: `「${toolName}」在Quillmere助手里不可用。写 wiki 页面用 edit_page，主题与订阅的改动用 manage_topics / manage_feeds。`,
      en: `"${toolName}" is not available in the Quillmere assistant. Write wiki pages with edit_page; change Topics and feeds with manage_topics / manage_feeds.`,
    })
  }
  if (!FS_READ_TOOLS.includes(toolName)) return null
  const raw = str(input.path)
  return isReadable(expandToAbsolute(raw, options.cwd), options) ? null : outsideMessage(raw, lang)
}

export function outsideMessage(raw: string, lang: UiLanguage = 'zh'): string {
  return pick(lang, {
    zh: `只能读 wiki 目录里的文件，「${raw}」不在 wiki 目录里。订阅文章和存进主题的原文在库里，请用 check_feeds / browse_topics 读。`,
    en: `Only files in the wiki folder can be read, and "${raw}" is not in it. Feed articles and the Sources saved into Topics are in the library: read them with check_feeds / browse_topics.`,
  })
}

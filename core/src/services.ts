// The addresses of all outside services. An environment variable can replace each of them.

export const SERVICES = {
  relay: { address: 'https://relay.quillmere.example', variable: 'QUILLMERE_RELAY_URL' },
  youtube: { address: 'https://www.youtube.com', variable: 'QUILLMERE_YOUTUBE_URL' },
  /** The chat model. */
  deepseek: { address: 'https://api.deepseek.com', variable: 'QUILLMERE_DEEPSEEK_URL' },
  /** Embeddings and reranking. */
  siliconflow: { address: 'https://api.siliconflow.cn', variable: 'QUILLMERE_SILICONFLOW_URL' },
  /** Speech to text. */
  dashscope: { address: 'https://dashscope.aliyuncs.com', variable: 'QUILLMERE_DASHSCOPE_URL' },
  /** The folder with the files of the newest version. */
  updates: { address: 'https://updates.quillmere.example', variable: 'VELTO_UPDATE_URL' },
  /** Returns the text of a post on X. */
  fxtwitter: { address: 'https://api.fxtwitter.com', variable: 'QUILLMERE_FXTWITTER_URL' },
  /** Makes feeds for sites that have none. The user may choose another instance. */
  rsshub: { address: 'https://rsshub.app', variable: 'QUILLMERE_RSSHUB_URL' },
  // Sites whose pages are imported by special rules. Links to them are recognised by these addresses.
  zhihu: { address: 'https://www.zhihu.com', variable: 'QUILLMERE_ZHIHU_URL' },
  wechat: { address: 'https://mp.weixin.qq.com', variable: 'QUILLMERE_WECHAT_URL' },
  xiaoyuzhou: { address: 'https://www.xiaoyuzhoufm.com', variable: 'QUILLMERE_XIAOYUZHOU_URL' },
  fireside: { address: 'https://fireside.fm', variable: 'QUILLMERE_FIRESIDE_URL' },
  // Hosts of pictures that refuse requests from other sites' pages.
  wechatPictures: { address: 'https://mmbiz.qpic.cn', variable: 'QUILLMERE_WECHAT_PICTURES_URL' },
  wechatPortraits: { address: 'https://mmbiz.qlogo.cn', variable: 'QUILLMERE_WECHAT_PORTRAITS_URL' },
  zhihuPictures: { address: 'https://zhimg.com', variable: 'QUILLMERE_ZHIHU_PICTURES_URL' },
  // The pages where the user gets an API key from each provider.
  deepseekConsole: {
    address: 'https://platform.deepseek.com/api_keys',
    variable: 'QUILLMERE_DEEPSEEK_CONSOLE_URL',
  },
  siliconflowConsole: {
    address: 'https://cloud.siliconflow.cn/account/ak',
    variable: 'QUILLMERE_SILICONFLOW_CONSOLE_URL',
  },
  dashscopeConsole: {
    address: 'https://bailian.console.aliyun.com/?tab=model#/api-key',
    variable: 'QUILLMERE_DASHSCOPE_CONSOLE_URL',
  },
  tavilyConsole: { address: 'https://app.tavily.com/home', variable: 'QUILLMERE_TAVILY_CONSOLE_URL' },
  bochaConsole: { address: 'https://open.bochaai.com/api-keys', variable: 'QUILLMERE_BOCHA_CONSOLE_URL' },
} as const

export type ServiceName = keyof typeof SERVICES

/** The addresses by name, without a slash at the end. */
export type ServiceAddresses = Readonly<Record<ServiceName, string>>

/**
 * Returns the addresses. The main process passes its environment and hands the result to the page; without an
 * environment, these are the defaults.
 */
export function serviceAddresses(environment: Readonly<Record<string, string | undefined>> = {}): ServiceAddresses {
  const addresses = Object.entries(SERVICES).map(([name, { address, variable }]) => [
    name,
    (environment[variable]?.trim() || address).replace(/\/+$/, ''),
  ])
  return Object.fromEntries(addresses)
}

// The files that a chat message may carry: their kinds, how large they may be, and which model reads which.

export type AttachmentKind = 'image' | 'pdf' | 'epub' | 'text' | 'video' | 'audio' | 'office' | 'other'

export interface AgentAttachment {
  /** A lower-case UUID, also the name of the attachment's folder. */
  id: string
  kind: AttachmentKind
  name: string
  /** The size of the original file in bytes. */
  size: number
  path: string
  /** The MIME type of an image; absent for other kinds. */
  mime?: string
  /** The path of the extracted text of a PDF or EPUB, or of the readable copy of a text file. */
  textPath?: string
}

/** The most attachments in one message. */
export const AGENT_ATTACHMENTS_MAX = 9
export const AGENT_IMAGE_MAX_BYTES = 50 * 1024 * 1024
export const AGENT_FILE_MAX_BYTES = 200 * 1024 * 1024

const words = (list: string): readonly string[] => list.split(' ')

export const KIND_EXTS: Readonly<Partial<Record<AttachmentKind, readonly string[]>>> = {
  image: words('png jpg jpeg gif webp bmp heic heif'),
  pdf: words('pdf'),
  epub: words('epub'),
  text: words(
    'txt md markdown csv tsv json jsonl html htm xml yaml yml toml tex srt vtt log js mjs ts tsx jsx py rb go rs java ' +
      'kt swift c h cpp hpp cs php sh sql css r ipynb',
  ),
  video: words('mp4 mov webm mkv avi m4v flv wmv'),
  audio: words('mp3 m4a wav aac flac ogg opus amr'),
  office: words('doc docx xls xlsx ppt pptx key pages numbers rtf odt'),
}

const KIND_MIMES: ReadonlyArray<[start: string, kind: AttachmentKind]> = [
  ['application/pdf', 'pdf'],
  ['application/epub+zip', 'epub'],
  ['image/', 'image'],
  ['video/', 'video'],
  ['audio/', 'audio'],
  ['text/', 'text'],
]

/** The models in the order in which the chat offers them. */
export const AGENT_MODEL_IDS = ['deepseek-flash', 'deepseek-v4-pro'] as const
export type AgentModelId = (typeof AGENT_MODEL_IDS)[number]

export const AGENT_MODEL_READS = {
  'deepseek-flash': ['image', 'pdf', 'epub', 'text'],
  'deepseek-v4-pro': ['pdf', 'epub', 'text'],
} as const satisfies Record<AgentModelId, readonly AttachmentKind[]>

export function modelCanRead(model: AgentModelId, kind: AttachmentKind): boolean {
  return AGENT_MODEL_READS[model].some((readable) => readable === kind)
}

export function extensionsOfKind(kind: AttachmentKind): readonly string[] {
  return KIND_EXTS[kind] ?? []
}

/** Returns the kind by the name's extension, and by the MIME type only if the extension is unknown. */
export function attachmentKind(name: string, mime = ''): AttachmentKind {
  const extension = name.includes('.') ? name.slice(name.lastIndexOf('.') + 1).toLowerCase() : ''
  for (const [kind, extensions] of Object.entries(KIND_EXTS)) {
    if (extensions.includes(extension)) return kind as AttachmentKind
  }
  return KIND_MIMES.find(([start]) => mime.startsWith(start))?.[1] ?? 'other'
}

const UUID = '[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}'
const ATTACHMENT_ID = new RegExp(`^${UUID}$`)
const ATTACHMENT_MENTION = new RegExp(`"id":"(${UUID})"`, 'g')

export function isAttachmentId(text: string): boolean {
  return ATTACHMENT_ID.test(text)
}

/** Returns the ids of the attachments in a stored chat. Its messages are JSON inside JSON, so quotes may be escaped. */
export function attachmentIdsIn(raw: string): Set<string> {
  return new Set(Array.from(raw.replaceAll('\\"', '"').matchAll(ATTACHMENT_MENTION), ([, id = '']) => id))
}

// The text of an attached PDF or EPUB, stored beside it: the assistant's file tools read text only.

import type { AgentAttachment } from '@quillmere/core/agent/attachments.ts'
import { toPlainText } from '@quillmere/core/tools/plainText.ts'
import { openEpubArchive } from '../../library/import/epub/epubArchive.ts'
import { readEpubPackage, readText } from '../../library/import/epub/epubPackage.ts'
import { pageCountOf, readPage } from '../../library/import/pdf/pdfPages.ts'
import type { BookSource } from '../../library/import/source.ts'
import { invoke } from '../../platform/index.ts'

/** Returns the path of the stored text, or null when the attachment holds no text. */
export async function extractAttachmentText({ id, name, kind, path }: AgentAttachment): Promise<string | null> {
  const text = await (kind === 'pdf' ? extractPdfText : extractEpubText)({ type: 'path', path })
  return text.trim() ? invoke('agent_attach_text', { id, name, text }) : null
}

/** Puts each page's text under its number, so that the model can cite the page. Leaves out damaged pages. */
export async function extractPdfText(source: BookSource): Promise<string> {
  const { withPdf } = await import('../../library/import/pdf/pdfDocument.ts')
  return withPdf(source, async (document) => {
    const parts: string[] = []
    for (let number = 1; number <= pageCountOf(document); number++) {
      const text = await readPage(document, number).catch(() => '')
      if (text) parts.push(`--- ${number} ---\n${text}`)
    }
    return parts.join('\n\n')
  })
}

/** Joins the texts of the sections. Leaves out damaged ones. */
export async function extractEpubText(source: BookSource): Promise<string> {
  const archive = await openEpubArchive(source)
  const parts: string[] = []
  for (const path of (await readEpubPackage(archive)).pages) {
    const text = await readText(archive, path).then(toPlainText, () => '')
    if (text) parts.push(text)
  }
  return parts.join('\n\n---\n\n')
}

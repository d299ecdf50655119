// A pasted or dropped picture becomes part of the page, since its address may end with a book, a chat or a web site. A
// large one is made smaller first: the page's file may hold 10 MB.

import { type Editor, Extension } from '@tiptap/core'
import type { Node, Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { toDataUrl } from '../library/dataUrl.ts'
import { finishBeforeEnding, finishWork } from '../platform/ending.ts'
import { changePageForUser } from '../wiki/pages/pageWrites.ts'
import { useWikiStore } from '../wiki/useWikiStore.ts'
import { nodeStoreOf } from './nodes/nodeContext.ts'

const LARGE_BYTES = 300_000
/** Only the width counts: a tall screenshot would become unreadable. */
const MAX_WIDTH_PX = 1920
/** The browser would cut off what is below. */
const MAX_WEBP_HEIGHT_PX = 16_383

export const pastedPicture = Extension.create({
  name: 'pastedPicture',
  addProseMirrorPlugins() {
    const { editor } = this
    return [
      new Plugin({
        props: {
          // This also runs for whatever is dropped or moved inside the page.
          transformPasted(slice) {
            // A copied article keeps its addresses: with all its pictures, the page could become too large to be saved.
            const isOwn = ({ attrs: { src } }: Node) =>
              src.startsWith('blob:') || (slice.size === 1 && src.startsWith(`${location.origin}/`))
            for (const { attrs } of picturesIn(slice).filter(isOwn)) keepPicture(editor, attrs.src)
            return slice
          },
          handlePaste({ state }, { clipboardData }, copied) {
            const [picture] = clipboardData?.files ?? []
            if (picture?.type !== 'image/png') return false
            // A browser copies a picture with its address beside it, and other programs a picture of the copied text.
            const [image] = copied.size === 1 ? picturesIn(copied) : []
            if (!image && (copied.size > 0 || picture.size <= LARGE_BYTES)) return false
            if (state.selection.$from.parent.type.spec.code) return false
            insertPicture(editor, picture, image?.attrs.alt)
            return true
          },
        },
      }),
    ]
  },
})

function picturesIn({ content }: Slice): Node[] {
  const pictures: Node[] = []
  content.descendants((node) => {
    if (node.type.name === 'image') pictures.push(node)
  })
  return pictures
}

/** Shows the picture at once, by an address that ends with the application, so the user can write on or undo. */
function insertPicture(editor: Editor, picture: Blob, alt: string | null = null): void {
  const address = URL.createObjectURL(picture)
  const image = editor.schema.node('image', { src: address, alt })
  editor
    .chain()
    .createParagraphNear() // beside a table, the picture and the words behind it need a line of their own
    .command(({ tr }) => Boolean(tr.replaceSelectionWith(image, false).scrollIntoView()))
    .run()
  keepPicture(editor, address)
}

function keepPicture(editor: Editor, address: string): void {
  const stored = storePicture(editor, address).catch((error) => console.error('[editor] picture lost:', error))
  // Every ending waits for the picture, and then for the page that holds it.
  const stop = finishBeforeEnding(() => stored.then(finishWork))
  void stored.then(stop)
}

/**
 * Puts the picture itself in the place of its address. That stays valid: the picture may have been cut before, and is
 * pasted elsewhere.
 */
async function storePicture(editor: Editor, address: string): Promise<void> {
  const response = await fetch(address)
  if (!response.ok) throw new Error(`HTTP ${response.status}`)
  const picture = await response.blob()
  const src = await toDataUrl(await smallerPicture(picture).catch(() => picture))
  const { root } = useWikiStore.getState()
  // The editor reports no change of a page that the user has left or no longer edits.
  if (root && (editor.isDestroyed || !editor.isEditable)) {
    await changePageForUser(root, nodeStoreOf(editor).getState().rel, (text) => text.replaceAll(address, src))
    return
  }
  function replaceAddress(): void {
    const { tr, doc } = editor.state
    doc.descendants((node, pos) => void (node.attrs.src === address && tr.setNodeAttribute(pos, 'src', src)))
    if (!tr.docChanged) return
    editor.off('update', replaceAddress)
    editor.view.dispatch(tr.setMeta('addToHistory', false))
  }
  // The user may have taken the picture back, and can bring it back later.
  editor.on('update', replaceAddress)
  replaceAddress()
}

/** Returns the smaller one of the picture and its drawing: screenshots of text can grow. */
async function smallerPicture(picture: Blob): Promise<Blob> {
  // A book's pictures have no type, without which other programs would not show them. A drawing has one.
  const hasType = picture.type.startsWith('image/')
  if (hasType && picture.size <= LARGE_BYTES) return picture
  const bitmap = await createImageBitmap(picture)
  const width = Math.min(bitmap.width, MAX_WIDTH_PX)
  const canvas = new OffscreenCanvas(width, Math.ceil((bitmap.height * width) / bitmap.width))
  if (canvas.height > MAX_WEBP_HEIGHT_PX) return picture
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D
  context.imageSmoothingQuality = 'high'
  context.drawImage(bitmap, 0, 0, canvas.width, canvas.height)
  bitmap.close()
  // Without a quality, the browser would write a photograph without loss, and ten times as large.
  const drawing = await canvas.convertToBlob({ type: 'image/webp', quality: 0.9 })
  return drawing.size < picture.size || !hasType ? drawing : picture
}

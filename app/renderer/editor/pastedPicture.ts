// A large picture on the clipboard is made smaller before it joins the page, whose file may hold 10 MB.

import { type Editor, Extension } from '@tiptap/core'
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
          handlePaste({ state }, { clipboardData }, textBeside) {
            const [picture] = clipboardData?.files ?? []
            if (picture?.type !== 'image/png' || picture.size <= LARGE_BYTES || textBeside.size > 0) return false
            if (state.selection.$from.parent.type.spec.code) return false
            insertPicture(editor, picture)
            return true
          },
        },
      }),
    ]
  },
})

/** Shows the picture at once, by an address that ends with the application, so the user can write on or undo. */
function insertPicture(editor: Editor, picture: Blob): void {
  const address = URL.createObjectURL(picture)
  const image = editor.schema.node('image', { src: address })
  editor
    .chain()
    .createParagraphNear() // beside a table, the picture and the words behind it need a line of their own
    .command(({ tr }) => Boolean(tr.replaceSelectionWith(image, false).scrollIntoView()))
    .run()
  const stored = storePicture(editor, picture, address).catch((error) => console.error('[editor] picture lost:', error))
  // Every ending waits for the picture, and then for the page that holds it.
  const stop = finishBeforeEnding(() => stored.then(finishWork))
  void stored.then(stop)
}

/** Puts the picture itself in the place of its address. */
async function storePicture(editor: Editor, picture: Blob, address: string): Promise<void> {
  const src = await toDataUrl(await smallerPicture(picture).catch(() => picture))
  const { root } = useWikiStore.getState()
  // The editor reports no change of a page that the user has left or no longer edits.
  if (root && (editor.isDestroyed || !editor.isEditable)) {
    await changePageForUser(root, nodeStoreOf(editor).getState().rel, (text) => text.replaceAll(address, src))
    URL.revokeObjectURL(address)
    return
  }
  function replaceAddress(): void {
    const { tr, doc } = editor.state
    doc.descendants((node, pos) => void (node.attrs.src === address && tr.setNodeAttribute(pos, 'src', src)))
    if (!tr.docChanged) return
    editor.off('update', replaceAddress)
    editor.view.dispatch(tr.setMeta('addToHistory', false))
    URL.revokeObjectURL(address)
  }
  // The user may have taken the picture back, and can bring it back later.
  editor.on('update', replaceAddress)
  replaceAddress()
}

/** Returns the smaller one of the picture and its drawing: screenshots of text can grow. */
async function smallerPicture(picture: Blob): Promise<Blob> {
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
  return drawing.size < picture.size ? drawing : picture
}

// Someone writes in a page while tools change and rename it.

import { seededRandom, seedsWith } from '@quillmere/core/testing/seededRandom.ts'
import type { Editor } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { pretendLayout } from '../../editor/testing/testEditor.tsx'
import { appToolDeps } from '../../tools/deps/appToolDeps.ts'
import { deletePageForUser } from '../../wiki/pages/pageWrites.ts'
import { renameOutput } from '../../wiki/rename/renamePage.ts'
import { resetWiki } from '../../wiki/testing/testWiki.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { PageEditor } from './PageEditor.tsx'
import { type PageDocument, usePageDocument } from './usePageDocument.ts'

const FIRST_REL = '输出/Lakes.md'

/**
 * Hands the page document out through `into` at every draw, so the test reads the latest one from
 * `shown.page`. The editor waits until loading is over, as `PageEditor` requires.
 */
function View({ rel, into }: { rel: string; into: { page: PageDocument } }) {
  const page = usePageDocument(rel)
  into.page = page
  return page.loading ? null : <PageEditor page={page} />
}

async function open(text: string) {
  pretendLayout()
  const wiki = await resetWiki({ [FIRST_REL]: text })
  const element = document.body.appendChild(document.createElement('div'))
  const root = createRoot(element)
  // The empty object only fills the place until the first `draw`, which sets `page` before it
  // returns because `flushSync` renders at once.
  const shown = { rel: FIRST_REL, page: {} as PageDocument }
  const draw = () => flushSync(() => root.render(<View rel={shown.rel} into={shown} />))
  // Follows a rename as the app around the page would: the view gets the new path as a prop and
  // stays mounted. The draw is put off to a microtask, so that it does not run inside the store's
  // notification.
  const stopFollowing = useWikiStore.subscribe(({ lastRelMoves }) => {
    const move = lastRelMoves?.moves.find(({ from }) => from === shown.rel)
    if (!move) return
    shown.rel = move.to
    queueMicrotask(draw)
  })
  onTestFinished(() => {
    stopFollowing()
    root.unmount()
    element.remove()
  })
  draw()
  const editorNow = () => (element.querySelector('.ProseMirror') as (HTMLElement & { editor: Editor }) | null)?.editor
  const editor = await vi.waitUntil(editorNow, { timeout: 10_000 })
  /** Changes the page as a tool does: reads it, and starts over when the file has changed by the time of the write. */
  async function changeByTool(change: (text: string) => string): Promise<void> {
    // The path is read anew in each round, so a rename between two attempts is followed. A failed
    // read, a refused write and a write that throws all lead to another round; the promise settles
    // only once the change is in the file.
    for (;;) {
      const { rel } = shown
      const base = await appToolDeps.readWikiPage(rel).catch(() => null)
      if (base !== null && (await appToolDeps.writeWikiPage(rel, change(base), base, 'nothing').catch(() => false)))
        return
    }
  }
  return { wiki, shown, editor, editorNow, changeByTool }
}

function type(editor: Editor, text: string): void {
  editor.view.dispatch(editor.state.tr.insertText(text))
}

test.each(seedsWith(1))(
  'no word is lost while the user types and tools change and rename the page: seed %i',
  async (seed) => {
    const { below } = seededRandom(seed)
    const { wiki, shown, editor, editorNow, changeByTool } = await open('One.\n\nTwo.\n\n- three\n- four\n\nFive.\n')
    const typed: string[] = []
    const written: string[] = []
    const running: Promise<unknown>[] = []

    function write(): void {
      const word = `user${typed.length}`
      const ends: number[] = []
      // `pos` lies just before the block, so one step in plus the size of its content is the end
      // of its text: for "One." at 0 that is 0 + 1 + 4 = 5.
      editor.state.doc.descendants((node, pos) => {
        if (node.isTextblock) ends.push(pos + 1 + node.content.size)
      })
      // In two cases of three the caret stays where the last edit left it, so words also land in
      // the middle of earlier activity.
      if (below(3) === 0) {
        const end = ends[below(ends.length)] ?? 1
        editor.view.dispatch(editor.state.tr.setSelection(TextSelection.create(editor.state.doc, end)))
      }
      if (below(4) === 0) editor.commands.splitBlock()
      typed.push(word)
      for (const letter of `${word} `) type(editor, letter)
    }
    function change(): void {
      // Drawn before the callback, which may run several times: a retry then makes the same choice
      // again and uses up no further random numbers.
      const [kind, place] = [below(3), below(10)]
      const word = `tool${written.length}`
      if (kind < 2) written.push(word)
      running.push(
        changeByTool((text) => {
          // The paragraphs of a list item stay together.
          const blocks = text.trimEnd().split(/\n\n(?! )/)
          // The extra one allows a place after the last block: with four blocks, place 9 gives 9 %
          // 5 = 4, the end.
          if (kind === 0) blocks.push(word)
          else if (kind === 1) blocks.splice(place % (blocks.length + 1), 0, word)
          // These words are not counted: where the user writes beside them, the user's paragraph stands.
          else blocks[place % blocks.length] += ' changed'
          return `${blocks.join('\n\n')}\n`
        }),
      )
    }
    const renames = ['Ponds', 'Meres', 'Tarns']
    for (let step = 0; step < 20; step++) {
      // Of twelve equally likely numbers, six type, four change the page by a tool, one saves and
      // one renames, as long as names are left.
      const action = below(12)
      if (action < 6) write()
      else if (action < 10) change()
      else if (action === 10) running.push(shown.page.flush())
      else if (renames.length > 0) {
        // Changes already under way finish before the rename starts. The rename itself is not
        // awaited here, so the typing and tool changes of later steps can overlap it.
        await Promise.all(running)
        running.push(renameOutput(wiki.root, shown.rel, renames.shift() ?? ''))
      }
      // A pause of 0, 10 or 20 ms lets saves and tool writes run between the steps.
      await new Promise((resolve) => setTimeout(resolve, below(3) * 10))
    }
    await Promise.all(running)
    await vi.waitFor(async () => expect([await shown.page.flush(), shown.page.unsaved]).toEqual([true, false]), 10_000)

    const file = wiki.read(shown.rel)
    const words = file.match(/(user|tool)\d+/g) ?? []
    // Sorted lists still hold duplicates, so this fails for a doubled word as well as for a lost
    // one. The next check leaves the order alone: editor and file must agree on it.
    expect(words.toSorted()).toEqual([...typed, ...written].toSorted())
    expect(editor.getText().match(/(user|tool)\d+/g)).toEqual(words)
    // The very same editor object must have lasted through all changes and renames.
    expect(editorNow()).toBe(editor)
  },
  120_000,
)

test('a page that is deleted while a word is composed in it stays on the screen, with that word', async () => {
  const { wiki, shown, editor } = await open('Lake.\n')
  const { dom } = editor.view
  // Marks the start of a composition by hand. Until its end the draft stays at "Lake." although
  // "hu" is in the editor, and the deletion is not reported either.
  dom.dispatchEvent(new Event('compositionstart'))
  type(editor, 'hu')
  await deletePageForUser(wiki.root, FIRST_REL)
  await shown.page.reread()
  expect([shown.page.isFileGone, shown.page.draft]).toEqual([false, 'Lake.'])

  type(editor, 'shui')
  dom.dispatchEvent(new Event('compositionend'))
  await vi.waitFor(() => expect(shown.page.externalChange).toBe('deleted'), 10_000)
  // Both pieces were inserted at the caret, at the start of the text, so the draft reads "hu" +
  // "shui" + "Lake." and counts as unsaved.
  expect([shown.page.unsaved, shown.page.draft]).toEqual([true, 'hushuiLake.'])
})

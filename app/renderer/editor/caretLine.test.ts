/*
 * Plays the case of another writer removing the paragraph that holds the caret, and compares the
 * markdown that is left after the next action. `editorAfter` puts the caret in the old page, then
 * applies the new page as one transaction. The caret must be set first, since the empty line is
 * made for the place where it stands.
 */
import { Editor } from '@tiptap/core'
import { expect, onTestFinished, test } from 'vitest'
import { WIKI_EDITOR_EXTENSIONS } from '../wiki/format/extensions.ts'
import { docToMarkdown, markdownToDoc } from '../wiki/format/markdown.ts'
import { caretLine } from './caretLine.ts'
import { replaceChanges } from './replaceChanges.ts'
import { reviewLive, setLiveReviewConfig } from './review/liveReview.ts'
import { liveReviewActions } from './review/liveReviewActions.ts'
import { pageTextToBlocks } from './review/pageTextBlocks.ts'

/** Shows a page whose caret stands behind "mine", and then the page without that paragraph. */
function editorAfter(before: string, after: string) {
  const editor = new Editor({
    extensions: [...WIKI_EDITOR_EXTENSIONS, reviewLive, caretLine],
    content: markdownToDoc(before),
  })
  onTestFinished(() => editor.destroy())
  // Finds the place after a text node that consists of exactly these words; without one it returns
  // 0.
  const behind = (words: string) => {
    let place = 0
    editor.state.doc.descendants(({ text }, position) => {
      if (text === words) place = position + words.length
    })
    return place
  }
  editor.commands.setTextSelection(behind('mine'))
  const { tr } = editor.state
  replaceChanges(tr, editor.schema.nodeFromJSON(markdownToDoc(after)), true)
  editor.view.dispatch(tr)
  return { editor, behind, text: () => docToMarkdown(editor.state.doc.toJSON()) }
}

test.each([
  ['One\n\nmine\n\nTwo', 'One\n\nTwo', 'One\n\nnew\n\nTwo'],
  ['- One\n- mine\n- Two', '- One\n- Two', '- One\n- new\n- Two'],
])('the line left for the caret goes when the user writes elsewhere, and stays with words in it: %j', (...texts) => {
  const [before, after, typed] = texts
  // Each half starts from a fresh editor, because the first edit settles what becomes of the empty
  // line.
  const elsewhere = editorAfter(before, after)
  elsewhere.editor.commands.setTextSelection(elsewhere.behind('Two'))
  elsewhere.editor.commands.insertContent('!')
  // 'Two' ends the page, so the expected text is the new page with '!' behind it and no trace of
  // the empty line.
  expect(elsewhere.text()).toBe(`${after}!`)

  const there = editorAfter(before, after)
  there.editor.commands.insertContent('new')
  // This writes elsewhere too, but the line now holds 'new' and has to stay.
  there.editor.commands.insertContentAt(there.behind('Two'), '!')
  expect(there.text()).toBe(`${typed}!`)
})

test('"Reject all" brings a list back as it was after the item with the caret was taken out', () => {
  const [before, after] = ['- AI\n- mine\n- Bo', 'AI\n\n- Bo']
  const { editor, text } = editorAfter(before, after)
  const read = (page: string) => pageTextToBlocks(page, '输出/Notes.md')
  // The base is the page as the other writer left it, and the snapshot is the page before that, to
  // which `revertAll` must return.
  setLiveReviewConfig(editor, { base: read(after), snapshot: read(before) })
  liveReviewActions(editor, { onAccept: () => {} }).revertAll()
  expect(text()).toBe(before)
})

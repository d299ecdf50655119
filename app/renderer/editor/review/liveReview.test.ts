/*
 * Runs live reviews in real editors and checks the marks they draw, the text that is saved after
 * changes are kept or rejected, and where the notes stand. Most tests build a review from a
 * snapshot and the page's current text, act on the editor through transactions and review actions,
 * and then compare the DOM or the saved Markdown. The harness keeps both texts in one object and
 * configures the editor again whenever either changes, so a save or an accept moves the review on
 * as it would in a page. Positions in the tests are raw document positions, so changing a sample
 * text means counting them again.
 */
import { Editor } from '@tiptap/core'
import { describe, expect, onTestFinished, test } from 'vitest'
import { WIKI_EDITOR_EXTENSIONS } from '../../wiki/format/extensions.ts'
import { pageHead } from '../../wiki/format/frontmatter.ts'
import { loadBody, markdownToDoc } from '../../wiki/format/markdown.ts'
import { parseNativeTopicDoc, serializeNativeTopicDoc } from '../../wiki/format/nativeTopicDoc.ts'
import { toNativeTopicDoc } from '../../wiki/format/topicDocSchema.ts'
import { blocksToPageText, pageTextToBlocks, rebaseReviewSnapshot } from '../../wiki/review/pageTextBlocks.ts'
import { blockStarts, getLiveReview, reviewLive, setLiveReviewConfig } from './liveReview.ts'
import { liveReviewActions } from './liveReviewActions.ts'
import { type ReviewMark, reviewMarks } from './reviewDecorations.ts'
import { hasRoomForNotes, noteTops } from './reviewLayout.ts'

const REL = 'concepts/Lake.md'

/** An editor under review, with what a page view does around it: it stores snapshots, and saves. */
function reviewOf(snapshotText: string, text: string) {
  // The state that `show`, `save` and the accept handler share. It is changed in place, so the
  // `page` handed to a test stays current.
  const page = { snapshot: snapshotText, content: text }
  const head = pageHead(text)
  // The editor gets only the body. The header is cut off here and put back in `save`, and `write`
  // belongs to this loaded body.
  const { doc, write } = loadBody(text.slice(head.length))
  const editor = new Editor({ content: doc, extensions: [...WIKI_EDITOR_EXTENSIONS, reviewLive] })
  function show(changed: Partial<typeof page>): void {
    const { content, snapshot } = Object.assign(page, changed)
    setLiveReviewConfig(editor, { base: pageTextToBlocks(content, REL), snapshot: pageTextToBlocks(snapshot, REL) })
  }
  // The extension has nothing to compare until it is configured, so this comes before any test
  // reads changes or marks.
  show({})
  onTestFinished(() => editor.destroy())
  return {
    editor,
    page,
    // A function, since the list has to be read from the editor's state at the time of the call.
    changes: () => getLiveReview(editor.state).changes,
    actions: liveReviewActions(editor, {
      // When the review is done the snapshot becomes the page's own text, which leaves no
      // difference. Otherwise the accepted blocks are written out within the frame of the current
      // page.
      onAccept: (blocks, done) => show({ snapshot: done ? page.content : blocksToPageText(blocks, page.content, REL) }),
    }),
    save(): string {
      const saved = head + write(editor.state.doc)
      // The arguments are evaluated before `show` assigns anything, so `page.content` is still the
      // text of the last save here. The rebase needs that older text to tell what the user has
      // changed since.
      show({ content: saved, snapshot: rebaseReviewSnapshot(page.snapshot, page.content, saved, REL) })
      return saved
    },
  }
}

/**
 * Lists the marks in the order of the page. A marked block comes before the marks inside it and
 * repeats their text, which is why "onetwo" stands before "one" and "two".
 */
function marksIn(editor: Editor): string[] {
  return [...editor.view.dom.querySelectorAll('[class*=review-]')].map(
    (mark) => `${mark.className.replace(' ProseMirror-widget', '')}: ${mark.textContent}`,
  )
}

describe('the marks', () => {
  test('changed words, added blocks and removed ones are marked, and the active change stands out', () => {
    const { editor, changes, actions } = reviewOf(
      'The cat sat on [[Mat]] today\n\nkept\n\n## Gone\n\nalso kept',
      'The dog sat on today\n\nkept\n\nalso kept\n\n- one\n- two',
    )
    // The second change is the removed heading "Gone", so `review-active` is expected on that
    // block alone.
    actions.activate(changes()[1]?.id ?? '')
    expect(marksIn(editor)).toEqual([
      'review-del: cat',
      'review-ins: dog',
      'review-del: Mat ',
      'review-del-block review-active: Gone',
      'review-ins-block: onetwo',
      'review-ins: one',
      'review-ins: two',
    ])
    const ids = [...editor.view.dom.querySelectorAll<HTMLElement>('[data-review-id]')].map(
      ({ dataset }) => dataset.reviewId,
    )
    // Each change is tied to one element, in the order of the list; the margin notes find their
    // blocks by these ids.
    expect(ids).toEqual(changes().map(({ id }) => id))

    setLiveReviewConfig(editor, null)
    // Nothing was typed, so an undo step here would mean that configuring or activating the review
    // had entered the history.
    expect([marksIn(editor), editor.can().undo()]).toEqual([[], false])
  })

  test('marks stay in place while the blocks around them are typed in, split and replaced', () => {
    const { editor } = reviewOf('first\n\nGone\n\nsecond\n\nThe cat sat', 'first\n\nsecond\n\nThe dog sat')
    editor.commands.insertContentAt(1, 'the ')
    editor.chain().setTextSelection(4).splitBlock().run()
    // After the split, "the" fills 0 to 5 and " first" 5 to 13. The rule that replaces the latter
    // has size 1, so "second" begins at 7 for the next insertion.
    editor.view.dispatch(editor.state.tr.replaceWith(5, 13, editor.schema.node('horizontalRule')))
    editor.commands.insertContentAt(7, 'a ')
    expect([...editor.view.dom.children].map((block) => block.textContent)).toEqual([
      'the',
      'Gone',
      '',
      'a second',
      'The catdog sat',
    ])
  })

  test('a removed block runs no script', () => {
    const { editor } = reviewOf('a\n\n<img src=x onerror=alert(1)>\n\nx [b](javascript:alert(1))', 'a')
    // Counting the two blocks first shows that they were drawn at all; otherwise the next check
    // would pass on an empty page.
    expect(editor.view.dom.querySelectorAll('.review-del-block')).toHaveLength(2)
    expect(editor.view.dom.querySelector('[onerror], [href^=javascript]')).toBeNull()
  })

  test('a removed block loads no picture from the web, even if only a browser can read its address', async () => {
    // Browsers drop a leading control character and tabs inside an address, so both of these lead
    // to the web although the raw strings do not begin with "https:". The data picture shows that
    // images as such are still drawn.
    const { editor } = reviewOf('a\n\n![](<\u0001https://h.test/x>) ![](<ht\ttps://h.test/x>) ![](data:,x)', 'a')
    const loading = () => [...editor.view.dom.querySelectorAll('img[src]')].map((image) => image.getAttribute('src'))
    await expect.poll(loading).toEqual(['data:,x'])
  })

  test.each<[ReviewMark, string[]]>([
    [{ mode: 'delete' }, ['review-del: one two three']],
    [{ mode: 'rewrite', old: markdownToDoc('one 2 three') }, ['review-del: 2', 'review-ins: two']],
    [
      { mode: 'rewrite', old: { type: 'unknown', content: [{ type: 'text', text: 'from  before' }] } },
      ['review-del: from before', 'review-ins: one two three'],
    ],
  ])('a read-only block shows its deleted and inserted words: case %#', (mark, expected) => {
    // The marks come from the extension's own option here, without reviewLive or a configuration.
    const extensions = [...WIKI_EDITOR_EXTENSIONS, reviewMarks.configure({ mark })]
    const editor = new Editor({ content: markdownToDoc('one two three'), extensions })
    onTestFinished(() => editor.destroy())
    expect(marksIn(editor)).toEqual(expected)
  })
})

describe('keeping and undoing in the editor', () => {
  // Rejecting changes what stands before the caret in each case: an item comes back, a paragraph
  // becomes an item again, or "ice" turns into the longer "lake". The typed "x" must still land
  // right behind "mine".
  test.each([
    ['- Bo\n- mine\n- AI', '- mine\n- AI', '- Bo\n- minex\n- AI'],
    ['- Bo\n- mine\n\nEnd', '- Bo\n\nmine\n\nEnd', '- Bo\n- minex\n\nEnd'],
    ['The lake is mine', 'The ice is mine', 'The lake is minex'],
  ])('after "Reject all" the user types on where the caret stood: %j', (snapshot, text, typed) => {
    const { editor, actions, save } = reviewOf(snapshot, text)
    editor.state.doc.descendants((node, position) => {
      const place = node.text?.indexOf('mine') ?? -1
      if (place >= 0) editor.commands.setTextSelection(position + place + 'mine'.length)
    })
    actions.revertAll()
    editor.commands.insertContent('x')
    expect(save()).toBe(typed)
  })

  test('rejecting all keeps ids and typed words, and is one step of its own to take back', () => {
    const { editor, actions, changes, save } = reviewOf('A\n\nB\n\nC\n\nD\n', 'A ^aaa111\n\nb ^bbb222\n\nD\n\nx\n')
    editor.view.dispatch(editor.state.tr.insertText('typed ', 1))
    actions.revertAll()
    // "typed A" fills 0 to 9, so the restored "B" stands at 10 and this types behind it. The first
    // undo must take back only " more", the second only the rejection.
    editor.view.dispatch(editor.state.tr.insertText(' more', 11))
    editor.commands.undo()
    expect(editor.getText({ blockSeparator: '|' })).toBe('typed A|B|C|D')
    editor.commands.undo()
    expect([editor.getText({ blockSeparator: '|' }), changes().length]).toEqual(['typed A|b|D|x', 3])
    actions.revertAll()
    expect(save()).toBe('typed A ^aaa111\n\nB ^bbb222\n\nC\n\nD\n')
  })

  test.each([
    ['Bo mine\n\nAI', 'Bo\n\nAI'],
    ['- Bo mine\n- AI', '- Bo\n- AI'],
    ['> Bo mine\n>\n> AI', '> Bo\n>\n> AI'],
    ['| Bo mine | AI |\n| --- | --- |', '| Bo | AI |\n| --- | --- |'],
  ])('a blank typed behind a paragraph that the assistant has shortened doubles nothing: %j', (snapshot, text) => {
    const { editor, actions, save } = reviewOf(snapshot, text)
    editor.state.doc.descendants((node, position) => {
      // Two characters on from the start of the text is right behind "Bo". The blank makes the
      // paragraph differ from the saved one, so rejecting has to merge the user's edit with the
      // lost " mine" and not keep both paragraphs.
      if (node.text === 'Bo') editor.view.dispatch(editor.state.tr.insertText(' ', position + 2))
    })
    actions.revertAll()
    expect(save()).toBe(snapshot)
  })

  const MINE = 'The lake is cold in winter, as I saw myself'
  const TABLE = '| a | b |\n| --- | --- |\n| ice | snow |'
  const LONGER = { mine: MINE.replace('cold', 'very cold'), table: TABLE.replace('snow', 'deep snow') }
  type Act = (review: ReturnType<typeof reviewOf>) => void
  const rejectAll: Act = ({ actions }) => actions.revertAll()
  // The change is looked up when the act runs, since the acts before it may have altered the list.
  const press =
    (button: 'accept' | 'revert', kind: string): Act =>
    ({ actions, changes }) =>
      actions[button](changes().find((change) => change.kind === kind)?.id ?? '')
  const typeAt =
    (position: number, text: string): Act =>
    ({ editor }) =>
      editor.view.dispatch(editor.state.tr.insertText(text, position))
  const deleteBlock =
    (index: number): Act =>
    ({ editor }) => {
      // The block reaches from its own start to that of the next one; both cases that use this
      // have a block behind the deleted one.
      const [from = 0, to] = blockStarts(editor.state.doc).slice(index)
      editor.view.dispatch(editor.state.tr.delete(from, to ?? from))
    }
  const moveFirstBlockToEnd: Act = ({ editor }) => {
    const { doc, tr } = editor.state
    // The copy goes in at the end first, which leaves the positions at the front as they were for
    // the deletion.
    editor.view.dispatch(tr.insert(doc.content.size, doc.child(0)).delete(0, doc.child(0).nodeSize))
  }
  // Each case gives the snapshot's blocks, the page's blocks, the acts in order and the blocks
  // expected in the save. Positions count a block's borders: "Water" runs from 1 to 6, so typing
  // at 6 gives "Waters". In the split case the heading "Day" fills 0 to 5 and the paragraph's text
  // begins at 6, so 20 lies behind "walk very swim". There "very" stays, because the split has
  // made the line the user's.
  test.each<[string, string[], string[], Act[], string[]]>([
    [
      'the new heading is corrected',
      [MINE],
      ['## Water', LONGER.mine],
      [typeAt(6, 's'), rejectAll],
      ['## Waters', MINE],
    ],
    ['the new heading is deleted', [MINE], ['## Water', LONGER.mine], [deleteBlock(0), rejectAll], [MINE]],
    [
      'the new heading is kept',
      [MINE],
      ['## Water', LONGER.mine],
      [press('accept', 'added'), press('revert', 'rewritten')],
      ['## Water', MINE],
    ],
    [
      'the paragraph was written anew, and the user types in it',
      [MINE, 'End'],
      ['Ice', 'End'],
      [typeAt(4, ' age'), rejectAll],
      ['Ice age', 'End'],
    ],
    [
      'a table was changed, and the line above it is deleted',
      ['Ice on it', TABLE],
      ['## Ice', 'Ice on it, new', LONGER.table],
      [deleteBlock(1), rejectAll],
      [TABLE],
    ],
    [
      'the changed line is split',
      ['walk swim mine'],
      ['## Day', 'walk very swim mine'],
      [({ editor }) => editor.chain().setTextSelection(20).splitBlock().run(), rejectAll],
      ['walk very swim', 'mine'],
    ],
    [
      'a paragraph that the assistant has moved is moved back past a rewritten heading',
      ['## Lake', '## Rivers', 'The river is warm', 'The lake is cold'],
      ['The lake is cold', '## Lake, in the winter', '## Rivers', 'The river is warm'],
      [moveFirstBlockToEnd, rejectAll],
      ['## Lake', '## Rivers', 'The river is warm', 'The lake is cold'],
    ],
  ])("the user's own words are there once after rejecting when %s", (_name, before, after, acts, expected) => {
    const review = reviewOf(`${before.join('\n\n')}\n`, `${after.join('\n\n')}\n`)
    for (const act of acts) act(review)
    expect(review.save()).toBe(`${expected.join('\n\n')}\n`)
    // The save has configured the review again with the rebased snapshot, so an empty list means
    // that both texts now agree.
    expect(review.changes()).toEqual([])
  })

  test('a topic’s snapshot takes header and materials from the saved text', () => {
    const materials = { folders: [], placements: { 'book:1': null } }
    const topic = (text: string, more = {}) => serializeNativeTopicDoc({ ...toNativeTopicDoc(text), ...more })
    const saved = topic('---\nstatus: 已回答\n---\nA typed\n\nb', { materials })
    // "A typed" differs from the page before the save, so it enters the snapshot as the user's
    // edit. "b" is the same in both, so the snapshot keeps its "B" and that change stays under
    // review.
    const rebased = rebaseReviewSnapshot('A\n\nB', topic('A\n\nb'), saved, 'questions/Lake.md')
    expect(parseNativeTopicDoc(rebased)).toEqual(
      JSON.parse(topic('---\nstatus: 已回答\n---\nA typed\n\nB', { materials })),
    )
  })

  test.each([
    ['a header that ends the file', '---\na: 1\n---', 'A\n\nB', '---\na: 1\n---\nA\n\nB\n'],
    ['rules that look like a header', 'A\n', '\n---\n\nA\n\n---', '\n---\n\nA\n\n---\n'],
  ])('a snapshot’s body never runs into its header: %s', (_name, frame, body, expected) => {
    // The frame gives only its header, and its own body is left out. In the second case it has
    // none, and the blank line in front keeps the body's first rule from being read as the start
    // of one.
    expect(blocksToPageText(pageTextToBlocks(body, REL), frame, REL)).toBe(expected)
  })
})

describe('the notes', () => {
  test('notes stand beside the text from a width of 684 px on', () => {
    // A width of 0 counts as room as well.
    expect([0, 683, 684].map(hasRoomForNotes)).toEqual([true, false, true])
  })

  test('notes never overlap as cards, and stay level with their blocks as dots', () => {
    // As cards, the first starts at 68 and each next one at least 8 below the last: 68 + 50 + 8 =
    // 126, then 184 for the note without a block, while 400 is free. As dots, 30.4 is rounded to
    // 30 although it overlaps, and only the note without a block is stacked, at 30 + 50 + 8 = 88.
    const notes = [0, 30.4, null, 400].map((blockTop) => ({ blockTop, height: 50 }))
    expect([noteTops(notes, 68, true), noteTops(notes, 0, false)]).toEqual([
      [68, 126, 184, 400],
      [0, 30, 88, 400],
    ])
  })
})

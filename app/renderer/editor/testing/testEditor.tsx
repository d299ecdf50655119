// For tests: the real page editor in a page without layout, and keys to press in it.

import type { Editor } from '@tiptap/core'
import { act, StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { onTestFinished, vi } from 'vitest'
import type { Book } from '../../library/book.ts'
import type { WikiEditorProps } from '../editorProps.ts'
import { WikiEditor } from '../WikiEditor.tsx'

export interface TestEditor {
  editor: Editor
  element: HTMLElement
  /** All texts that were reported so far. */
  changes: string[]
  /** Returns the last reported text, or the body. */
  text(): string
  /**
   * Renders again with the props of the mount and these on top. Props of an earlier `update` are
   * not kept.
   */
  update(props: Partial<WikiEditorProps>): Promise<void>
  run(action: () => unknown): Promise<void>
  /** Puts the caret before the first occurrence of this text. */
  placeCaret(before: string): Promise<void>
  type(text: string): Promise<void>
  /**
   * Presses keys by their DOM names, one after another, without modifiers.
   */
  press(...keys: string[]): Promise<void>
}

export async function mountEditor(body: string, props: Partial<WikiEditorProps> = {}): Promise<TestEditor> {
  pretendLayout()
  const element = document.body.appendChild(document.createElement('div'))
  const root = createRoot(element)
  const changes: string[] = []
  const update = (more: Partial<WikiEditorProps>) =>
    run(() =>
      root.render(
        <StrictMode>
          <WikiEditor rel="concepts/Lake.md" body={body} onChange={(text) => changes.push(text)} {...props} {...more} />
        </StrictMode>,
      ),
    )
  await update({})
  // Unmounts before the element goes, so that the components can still clean up in the page.
  onTestFinished(async () => {
    await run(() => root.unmount())
    element.remove()
  })

  // Tiptap keeps the editor on its DOM element, which exists only once the first `update` is done.
  const { editor } = element.querySelector('.ProseMirror') as HTMLElement & { editor: Editor }
  const { view } = editor
  // Does what the view does for a typed character: plugins such as input rules are asked first,
  // and the text is inserted only if none of them handles it.
  function typeCharacter(character: string): void {
    const { from, to } = view.state.selection
    const insertion = () => view.state.tr.insertText(character)
    if (!view.someProp('handleTextInput', (handle) => handle(view, from, to, character, insertion)))
      view.dispatch(insertion())
  }

  return {
    editor,
    element,
    changes,
    update,
    run,
    text: () => changes.at(-1) ?? body,
    placeCaret: (before) => run(() => editor.commands.setTextSelection(positionOf(editor, before))),
    async type(text) {
      // Each character has its own `run`, so it meets the state that the one before has left.
      for (const character of text) await run(() => typeCharacter(character))
    },
    async press(...keys) {
      for (const key of keys)
        await run(() => view.dom.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })))
    },
  }
}

/**
 * The id also serves as title and path; `fields` override any default.
 */
export function testBook(id: string, fields: Partial<Book> = {}): Book {
  return {
    id,
    title: id,
    filePath: id,
    author: '',
    language: 'en',
    format: 'epub',
    createdAt: 0,
    topicId: null,
    topicSource: 'user',
    firstOpenedAt: null,
    ...fields,
  }
}

/** Only `action` runs inside `act`: between two calls, reads may finish and draw as they do in the application. */
async function run(action: () => unknown): Promise<void> {
  // React expects this flag while `act` runs. It is off again afterwards, so updates outside `act`
  // bring no warnings.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  await act(async () => action())
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false)
}

function positionOf({ state }: Editor, text: string): number {
  const found: number[] = []
  state.doc.descendants((node, pos) => {
    // `pos` is the place before the text node's first character, so adding the index gives the
    // place before the match. A text split over several nodes, as by a mark, is not found.
    if (node.text?.includes(text)) found.push(pos + node.text.indexOf(text))
  })
  if (found[0] === undefined) throw new Error(`The page does not hold "${text}"`)
  return found[0]
}

/**
 * Supplies the layout functions the editor may call, with empty results: no rectangles, no
 * scrolling and no observed sizes. Tests must not rely on coordinates.
 */
export function pretendLayout(): void {
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      unobserve() {}
      disconnect() {}
    },
  )
  Object.assign(Range.prototype, { getClientRects: () => [], getBoundingClientRect: () => new DOMRect() })
  Object.assign(Element.prototype, { scrollTo() {}, scrollIntoView() {}, animate() {}, getAnimations: () => [] })
}

// The to-do list: open and done to-dos, and the dialogs that lead from a to-do to a research topic.

import { ChevronDown, Plus } from 'lucide-react'
import { lazy, Suspense, useState } from 'react'
import { ChooseWikiRootButton } from '../../filing/WikiRootChooser.tsx'
import { useTranslation } from '../../i18n/index.ts'
import { readOpenFlag, store } from '../../platform/pageStorage.ts'
import { cn, EmptyState, ErrorState, focusRing, Kbd } from '../../ui/index.ts'
import { keepFocusAmongRows } from '../../widgets/keepFocusAmongRows.ts'
import { isComposing } from '../../widgets/keyEvents.ts'
import { RowsInSight } from '../../widgets/RowsInSight.tsx'
import { buildTitleIndex } from '../../wiki/links.ts'
import { TODO_FILE_REL } from '../../wiki/todos/todoFile.ts'
import { type TodoItem, topicOfTodoLink, useTodoStore, wordsOfTodoLink } from '../../wiki/todos/useTodoStore.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { DONE_ROW_PX, DoneTodoRow, OPEN_ROW_PX, TodoRow } from './TodoRows.tsx'
import {
  addDraftTodo,
  createTopicForTodo,
  linkTodo,
  setTodoDraft,
  topicTitleFromTodo,
  useTodoDraft,
} from './todoActions.ts'

const DONE_OPEN_KEY = 'velto.todoDoneOpen'

/**
 * `lazy` expects a module with a default export, so the named export is wrapped in one. The import
 * runs when the dialog is first rendered.
 */
const LinkTopicDialog = lazy(async () => ({ default: (await import('./LinkTopicDialog.tsx')).LinkTopicDialog }))
const NewTopicDialogHost = lazy(async () => ({
  default: (await import('../../filing/NewTopicDialog.tsx')).NewTopicDialogHost,
}))

/**
 * A null root may only mean that the folder is not known yet. The chooser therefore waits for
 * `isRootKnown`, or it would flash up at the start.
 */
export function TodoSection({ onOpenTopic }: { onOpenTopic(rel: string): void }) {
  const { t } = useTranslation('workbench')
  const { root, status, error, reload } = useTodoStore()
  const isRootKnown = useWikiStore((state) => state.isRootKnown)
  return (
    <section ref={keepFocusAmongRows} aria-label={t('todo.title')} className="min-w-0 flex-[3_1_460px]">
      <h2 className="mb-2 font-semibold">{t('todo.title')}</h2>
      {root === null && isRootKnown && (
        <EmptyState
          title={t('todo.chooseRootFirst')}
          description={t('todo.chooseRootHint', { file: TODO_FILE_REL })}
          className="mt-3 rounded-dialog border border-line-2 border-dashed"
        >
          <ChooseWikiRootButton failureText={t('todo.chooseRootFailed')} />
        </EmptyState>
      )}
      {status === 'error' && (
        <ErrorState
          title={error ?? t('todo.loadFailedShort')}
          description={t('todo.loadFailedHint')}
          retryLabel={t('todo.retry')}
          onRetry={reload}
        />
      )}
      {/* The list is hidden, not unmounted, so that an open dialog stays when the file is unreadable for a moment. */}
      <div hidden={status === 'error'}>{root !== null && <TodoLists root={root} onOpenTopic={onOpenTopic} />}</div>
    </section>
  )
}

function TodoLists({ root, onOpenTopic }: { root: string; onOpenTopic(rel: string): void }) {
  const { t } = useTranslation('workbench')
  const { items, status } = useTodoStore()
  // An index of another folder counts as not read: its topics must not be offered or matched for
  // these to-dos.
  const index = useWikiIndexStore((state) => (state.indexedRoot === root ? state.index : null))
  // The function form reads the stored flag once, at mounting, and not at each render.
  const [showsDone, setShowsDone] = useState(() => readOpenFlag(DONE_OPEN_KEY))
  // The id is kept, not the to-do, because the items of the store can be replaced while the dialog
  // is open.
  const [linkingId, setLinkingId] = useState<string | null>(null)
  const [researching, setResearching] = useState<{ id: string; title: string } | null>(null)
  const names = index && buildTitleIndex(index)
  // Null comes back while the index is missing. For the rows this looks the same as a link without
  // words.
  const linkWordsOf = ({ link }: TodoItem) => names && wordsOfTodoLink(link, names)
  const done = items.filter((todo) => todo.done)
  const open = items.filter((todo) => !todo.done)
  // The link dialog disappears when its to-do is no longer in the list, so that no topic is picked
  // for a missing one.
  const isLinking = items.some(({ id }) => id === linkingId)

  // A topic with the same title is linked instead of creating a second one; case does not matter,
  // so the title "Solar Sails" finds "solar sails". Without an index nothing can be found, and the
  // dialog for a new topic opens.
  function startResearch(todo: TodoItem): void {
    const { id, text } = todo
    const title = topicTitleFromTodo([text, linkWordsOf(todo)].filter(Boolean).join(' '))
    const existing = index?.byType.question.find((topic) => topic.title.toLowerCase() === title.toLowerCase())
    if (existing) void linkTodo(id, existing, 'linkedExisting')
    else setResearching({ id, title })
  }

  function toggleDoneList(): void {
    // `showsDone` keeps its old value until the next render, so the state and the stored flag both
    // use `!showsDone` and agree.
    setShowsDone(!showsDone)
    store(DONE_OPEN_KEY, String(!showsDone))
  }

  return (
    <>
      <NewTodoInput isFirst={status === 'ready' && items.length === 0} />
      {status === 'ready' && items.length === 0 && (
        <EmptyState title={t('todo.emptyTitle')} description={t('todo.emptyHint')} className="pt-12" />
      )}
      {open.length > 0 && (
        <RowsInSight label={t('todo.open')} rows={open} rowHeight={OPEN_ROW_PX}>
          {(todo) => (
            <TodoRow
              key={todo.id}
              todo={todo}
              topic={names ? topicOfTodoLink(todo.link, names) : undefined}
              linkWords={linkWordsOf(todo)}
              onOpenTopic={onOpenTopic}
              onResearch={() => startResearch(todo)}
              onLink={() => setLinkingId(todo.id)}
            />
          )}
        </RowsInSight>
      )}
      {done.length > 0 && (
        <button
          type="button"
          aria-expanded={showsDone}
          onClick={toggleDoneList}
          className={cn(
            'mt-5 flex h-8 cursor-default items-center gap-2 rounded-control pr-1 text-ink-3 hover:text-ink',
            focusRing,
          )}
        >
          <ChevronDown className={cn('size-3.5 transition-transform duration-150', !showsDone && '-rotate-90')} />
          {t('todo.done')}
        </button>
      )}
      {done.length > 0 && showsDone && (
        <RowsInSight label={t('todo.done')} rows={done} rowHeight={DONE_ROW_PX}>
          {(todo) => <DoneTodoRow key={todo.id} todo={todo} linkWords={linkWordsOf(todo)} />}
        </RowsInSight>
      )}
      <Suspense>
        {index && linkingId !== null && isLinking && (
          <LinkTopicDialog
            index={index}
            onClose={() => setLinkingId(null)}
            onPick={(topic) => {
              // The dialog closes at once, without waiting for the link to be written. `linkingId`
              // in the next line still holds the id, because this handler belongs to the render in
              // which it was set.
              setLinkingId(null)
              void linkTodo(linkingId, topic, 'linked')
            }}
          />
        )}
        {researching && (
          <NewTopicDialogHost
            open
            initialStatus="未解答"
            initialTitle={researching.title}
            onOpenChange={() => setResearching(null)}
            onCreate={async (title, intro, status) => {
              // The dialog closes only after a successful creation. After a failure it stays
              // mounted for another try.
              if (await createTopicForTodo(root, researching.id, { title, intro, status })) setResearching(null)
            }}
          />
        )}
      </Suspense>
    </>
  )
}

/**
 * The draft comes from `useTodoDraft`, not from a state of this component. Enter is ignored during
 * composition with an input method, where it confirms the characters and must not add a half-typed
 * to-do. The Enter hint is hidden for blank text.
 */
function NewTodoInput({ isFirst }: { isFirst: boolean }) {
  const { t } = useTranslation('workbench')
  const typed = useTodoDraft()
  return (
    <label className="flex h-11 items-center gap-3 border-line border-b transition-colors duration-120 focus-within:border-accent">
      <Plus className="shrink-0 text-ink-3" />
      <input
        aria-label={t('todo.newLabel')}
        placeholder={t(isFirst ? 'todo.placeholderEmpty' : 'todo.placeholder')}
        value={typed}
        onChange={(event) => setTodoDraft(event.target.value)}
        onKeyDown={(event) => event.key === 'Enter' && !isComposing(event) && addDraftTodo()}
        className="h-full min-w-0 flex-1 bg-transparent outline-none placeholder:text-ink-3"
      />
      {typed.trim() !== '' && <Kbd>{t('todo.enter')}</Kbd>}
    </label>
  )
}

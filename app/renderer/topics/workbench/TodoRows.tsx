// The rows of to-dos: an open one with its topic and its actions, a done one with how and when it was done.

import { ChevronRight, Ellipsis, FolderPlus, Link2, Trash2, Unlink } from 'lucide-react'
import { TopicStatusRing } from '../../filing/TopicStatusMarks.tsx'
import { useTranslation } from '../../i18n/index.ts'
import {
  Button,
  Checkbox,
  Chip,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  IconButton,
} from '../../ui/index.ts'
import { formatShortDateText } from '../../wiki/pages/pageDates.ts'
import type { TodoItem } from '../../wiki/todos/useTodoStore.ts'
import { TOPIC_STATUS_LABELS } from '../../wiki/topics/topicStatus.ts'
import type { WikiPageEntry } from '../../wiki/wikiIndex.ts'
import { removeTodo, toggleTodo, unlinkTodo } from './todoActions.ts'

/**
 * Draws a single to-do, open or done, from values that the list has already worked out. What needs
 * only the to-do itself, such as ticking, unlinking and deleting, goes straight to the actions
 * with its id. What needs navigation or a dialog goes up through the callbacks. Both rows take
 * their text from `labelOf`, so a to-do reads the same before and after it is ticked. The row
 * heights are shared with the list, which needs them as numbers.
 */
export const OPEN_ROW_PX = 44
/**
 * The list passes this height to `RowsInSight` and the row sets it as its style. Change it only
 * here, so that both stay equal.
 */
export const DONE_ROW_PX = 32

interface TodoRowProps {
  todo: TodoItem
  /** Null when the to-do links to no topic; undefined until the folder has been read. */
  topic: WikiPageEntry | null | undefined
  /** See `wordsOfTodoLink`. */
  linkWords: string | null
  onOpenTopic(rel: string): void
  onResearch(): void
  onLink(): void
}

/**
 * The place of the chip has three cases: a found topic shows its chip, null with a topic link
 * shows that the topic was deleted, and undefined shows nothing. The last one keeps a link from
 * being called dead while the folder is still being read.
 */
export function TodoRow({ todo, topic, linkWords, onOpenTopic, onResearch, onLink }: TodoRowProps) {
  const { t } = useTranslation('workbench')
  const { id } = todo
  // A link that yields words is treated as part of the text, not as a link to a topic. Until the
  // index is there `linkWords` is null, so any link counts as a topic link and the menu offers to
  // unlink it.
  const hasTopicLink = todo.link !== null && linkWords === null
  // The same text names the to-do in the checkbox label, the tooltip, the menu label and the call
  // that deletes it.
  const text = labelOf(todo, linkWords)
  // The actions are made transparent instead of being removed, so they keep their width and can be
  // reached with the keyboard. Focus, hover or an open menu shows them; on a device without hover
  // they stay visible.
  return (
    // biome-ignore lint/a11y/useSemanticElements: see `RowsInSight`
    <div role="listitem" className="group/row -mx-2.5 rounded-menu px-2.5 hover:bg-hover has-data-popup-open:bg-hover">
      <div
        className="flex items-center gap-3 border-line border-b group-hover/row:border-transparent"
        style={{ height: OPEN_ROW_PX }}
      >
        <Checkbox checked={false} aria-label={t('todo.markDone', { text })} onChange={() => toggleTodo(id)} />
        <span title={text} className="min-w-0 flex-1 truncate">
          {text}
        </span>
        {topic && <TodoTopicChip topic={topic} onOpen={() => onOpenTopic(topic.rel)} />}
        {topic === null && hasTopicLink && (
          <Chip variant="empty" className="shrink-0">
            {t('todo.topicDeleted')}
          </Chip>
        )}
        <div className="-ml-1 flex shrink-0 items-center gap-2 focus-within:opacity-100 group-focus-within/row:opacity-100 group-hover/row:opacity-100 has-data-popup-open:opacity-100 [@media(hover:hover)]:opacity-0">
          {!hasTopicLink && (
            <Button variant="outline" size="sm" onClick={onResearch}>
              {t('todo.startResearch')}
            </Button>
          )}
          <DropdownMenu>
            <DropdownMenuTrigger
              render={
                <IconButton label={t('todo.moreFor', { text })} hint={t('todo.more')}>
                  <Ellipsis />
                </IconButton>
              }
            />
            <DropdownMenuContent align="end">
              {hasTopicLink ? (
                <DropdownMenuItem onClick={() => unlinkTodo(id)}>
                  <Unlink />
                  {t('todo.unlink')}
                </DropdownMenuItem>
              ) : (
                <>
                  <DropdownMenuItem onClick={onResearch}>
                    <FolderPlus />
                    {t('todo.startResearchNew')}
                  </DropdownMenuItem>
                  <DropdownMenuItem onClick={onLink}>
                    <Link2 />
                    {t('todo.linkExisting')}
                  </DropdownMenuItem>
                </>
              )}
              <DropdownMenuSeparator />
              <DropdownMenuItem variant="destructive" onClick={() => removeTodo({ id, text })}>
                <Trash2 />
                {t('todo.delete')}
              </DropdownMenuItem>
            </DropdownMenuContent>
          </DropdownMenu>
        </div>
      </div>
    </div>
  )
}

/**
 * A done row has no menu and no topic chip: unticking it is its only action.
 */
export function DoneTodoRow({ todo, linkWords }: Pick<TodoRowProps, 'todo' | 'linkWords'>) {
  const { t } = useTranslation('workbench')
  const { id, viaTopic, doneDate } = todo
  const text = labelOf(todo, linkWords)
  const how = t(viaTopic ? 'todo.doneViaTopic' : 'todo.doneManually')
  // Without a date only the way it was done is shown. A date that cannot be formatted appears as
  // it is stored.
  return (
    // biome-ignore lint/a11y/useSemanticElements: see `RowsInSight`
    <div role="listitem" className="flex items-center gap-3 text-ink-3" style={{ height: DONE_ROW_PX }}>
      <Checkbox checked aria-label={t('todo.markUndone', { text })} onChange={() => toggleTodo(id)} />
      <s title={text} className="min-w-0 flex-1 truncate">
        {text}
      </s>
      <span className="shrink-0 text-small tabular-nums">
        {doneDate === null ? how : t('todo.doneWithDate', { how, date: formatShortDateText(doneDate) ?? doneDate })}
      </span>
    </div>
  )
}

/**
 * The chip takes at most half of the row and cuts off a long title, which its tooltip still
 * receives in full.
 */
function TodoTopicChip({ topic: { title, status }, onOpen }: { topic: WikiPageEntry; onOpen(): void }) {
  const { t } = useTranslation('workbench')
  return (
    <Chip
      title={t('todo.openTopic', { title })}
      onClick={onOpen}
      className="max-w-1/2 shrink-0 group-hover/row:bg-press"
    >
      <TopicStatusRing status={status} />
      <span className="truncate">
        <span className="text-ink-3">{TOPIC_STATUS_LABELS[status]} · </span>
        {title}
      </span>
      <ChevronRight className="size-3 text-ink-3" />
    </Chip>
  )
}

/** Falls back to the link: a line that was written by hand may hold nothing else. */
function labelOf({ text, link }: TodoItem, linkWords: string | null): string {
  // Empty parts are dropped before joining: "Read" with the words "Chapter 2" gives "Read Chapter
  // 2", and missing words leave no trailing space. The join gives an empty string, not null, when
  // both are missing, hence `||` before the raw link.
  return [text, linkWords].filter(Boolean).join(' ') || (link ?? '')
}

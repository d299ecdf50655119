// The small controls that the three layouts share. Most show only while the pointer or the focus is on the surrounding
// element with the class `group/row`.

import { ChevronDown, ChevronRight, Ellipsis, Plus } from 'lucide-react'
import { type ComponentProps, type ReactNode, useState } from 'react'
import { flushSync } from 'react-dom'
import { TopicRowMenu } from '../../../filing/TopicMenus.tsx'
import { TopicStatusRing } from '../../../filing/TopicStatusMarks.tsx'
import { useTranslation } from '../../../i18n/index.ts'
import {
  buttonVariants,
  Checkbox,
  cn,
  DropdownMenu,
  DropdownMenuTrigger,
  focusRingInside,
  IconButton,
} from '../../../ui/index.ts'
import { TOPIC_STATUS_LABELS } from '../../../wiki/topics/topicStatus.ts'
import type { TopicStatus, WikiPageEntry } from '../../../wiki/wikiIndex.ts'
import type { TopicCardProps, TopicsView } from './TopicList.tsx'

/**
 * Hides by opacity alone, so a control keeps its place and can still take focus and clicks. An
 * open menu keeps its button visible through `aria-expanded` after the pointer has left, and
 * devices without hover show the control at all times. Hover and focus work only below an ancestor
 * with the class `group/row`.
 */
export const REVEALED =
  'opacity-0 group-hover/row:opacity-100 group-has-focus-visible/row:opacity-100 aria-expanded:opacity-100 [@media(hover:none)]:opacity-100'

interface SelectionCheckboxProps {
  label: string
  checked: boolean | 'mixed'
  /** Shows the checkbox even when the pointer is elsewhere. */
  shown: boolean
  shape?: 'square' | 'round' | undefined
  className?: string | undefined
  /**
   * `isRange` is true when Shift was held. TopicCheckbox passes it on; GroupCheckbox ignores it.
   */
  onToggle(isRange: boolean): void
}

/**
 * The mark `data-select-ignore` is on the label, so a click anywhere in it is left to the
 * checkbox. Otherwise TopicList would handle the click as one on the topic: it would open it, or
 * select it a second way.
 */
function SelectionCheckbox({ label, checked, shown, shape, className, onToggle }: SelectionCheckboxProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: Checkbox is an input
    <label data-select-ignore className={cn('flex items-center', !shown && REVEALED, className)}>
      <Checkbox
        aria-label={label}
        checked={checked === true}
        indeterminate={checked === 'mixed'}
        onCheckedChange={(_, event) => onToggle((event.nativeEvent as PointerEvent).shiftKey)}
        className={cn(shape === 'round' && 'size-5.5 [&>input]:size-5.5 [&>input]:rounded-full')}
      />
    </label>
  )
}

export function TopicCheckbox(props: TopicCardProps & Pick<SelectionCheckboxProps, 'shape' | 'className'>) {
  const { t } = useTranslation('topics')
  return (
    <SelectionCheckbox
      label={t('selectItem', { title: props.page.title })}
      checked={props.isSelected}
      shown={props.isSelecting}
      shape={props.shape}
      className={props.className}
      onToggle={(isRange) => props.handlers.onSelect(props.page, isRange)}
    />
  )
}

interface Group {
  topics: readonly WikiPageEntry[]
  view: TopicsView
}

/** Selects all of these topics, or none of them when all are selected. */
export function GroupCheckbox({ label, topics, view, className }: Group & { label: string; className?: string }) {
  // Without topics, the comparison below would be 0 === 0 and show the box as checked.
  if (topics.length === 0) return null
  const rels = topics.map(({ rel }) => rel)
  // Counts only this group's topics, whatever else is selected. With 2 of 5 selected, the box is
  // mixed and a click asks for all 5; with 5 of 5, it is checked and a click asks for none.
  const count = rels.filter((rel) => view.selected.has(rel)).length
  return (
    <SelectionCheckbox
      label={label}
      checked={count === rels.length || (count > 0 && 'mixed')}
      shown={view.selected.size > 0}
      className={className}
      onToggle={() => view.handlers.onSelectMany(rels, count < rels.length)}
    />
  )
}

/** The heading of one status: above its folders, or above its column on the board. */
export function TopicStatusBand(props: Group & { status: TopicStatus; className: string }) {
  const { status, topics, view } = props
  const { t } = useTranslation('topics')
  // A collapsed band has no group checkbox, so topics that are not drawn cannot be selected from
  // it.
  const isOpen = !view.collapsed[status]
  return (
    <div className={cn('group/row flex h-8 shrink-0 items-center gap-2 rounded-control pr-1.5', props.className)}>
      <h2 className="h-full min-w-0 flex-1">
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={() => view.handlers.onToggleGroup(status)}
          className={cn('flex size-full items-center gap-2 rounded-control pl-3 font-semibold', focusRingInside)}
        >
          {isOpen ? <ChevronDown className="size-3.5 text-ink-3" /> : <ChevronRight className="size-3.5 text-ink-3" />}
          <TopicStatusRing status={status} />
          <span className="truncate">{TOPIC_STATUS_LABELS[status]}</span>
        </button>
      </h2>
      {isOpen && <GroupCheckbox label={t('selectGroup')} topics={topics} view={view} />}
      <IconButton
        label={t('createIn', { label: TOPIC_STATUS_LABELS[status] })}
        size="xs"
        onClick={() => view.handlers.onCreate(status)}
        className={cn(REVEALED, 'relative size-6')}
      >
        <Plus />
      </IconButton>
    </div>
  )
}

/**
 * Created once, so React meets the same element at each render and skips it.
 */
const ellipsis = <Ellipsis />

/**
 * Acts on its own topic alone: even while others are selected, `onDelete` gets a list of just this
 * page.
 */
export function TopicActionsButton({ page, isPinned, handlers, className }: TopicCardProps & { className?: string }) {
  const { t } = useTranslation('topics')
  return (
    <MenuButton
      aria-label={t('actionsFor', { title: page.title })}
      title={t('more')}
      className={cn(buttonVariants({ variant: 'ghost', size: 'icon-sm' }), REVEALED, className)}
      menu={
        <TopicRowMenu
          pinned={isPinned}
          status={page.status}
          renameInline
          onTogglePin={() => handlers.onTogglePin(page)}
          onSetStatus={(status) => handlers.onSetStatus(page, status)}
          onRename={() => handlers.onStartRename(page)}
          onDelete={() => handlers.onDelete([page])}
        />
      }
    >
      {ellipsis}
    </MenuButton>
  )
}

/** A menu costs as much as the rest of a card, so it is created when the pointer or the focus reaches its button. */
export function MenuButton({ menu, ...button }: Omit<ComponentProps<'button'>, 'ref'> & { menu: ReactNode }) {
  // Never returns to null: once reached, the button keeps its menu until it is unmounted. How it
  // was reached matters because another element then replaces the plain button, which loses the
  // focus. After a focus event the trigger takes it back with `autoFocus`; after a mere hover it
  // must not pull the focus away from elsewhere.
  const [reachedBy, setReachedBy] = useState<'pointer' | 'keyboard' | null>(null)
  if (reachedBy === null) {
    return (
      <button
        {...button}
        type="button"
        data-select-ignore
        aria-haspopup="menu"
        // The menu is drawn synchronously, so that it exists before the button is pressed.
        onPointerEnter={() => flushSync(() => setReachedBy('pointer'))}
        onFocus={() => setReachedBy('keyboard')}
      />
    )
  }
  // In both forms `data-select-ignore` follows the caller's props, so they cannot unset it.
  // Without it, TopicList would take a click on the button for one on the topic.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger {...button} data-select-ignore autoFocus={reachedBy === 'keyboard'} />
      {menu}
    </DropdownMenu>
  )
}

export function NoTopics({ searching, className }: { searching: boolean; className?: string }) {
  const { t } = useTranslation('topics')
  return <p className={cn('text-ink-3 text-small', className)}>{searching ? t('assign.noMatch') : t('emptyGroup')}</p>
}

// Lets the user find a topic by its title, or create one with the typed title. The choice that Enter takes is marked.
// Put it into a popover or a menu's popup without padding.

import { Check, ChevronLeft, CircleDashed, CornerDownLeft, Plus, Search } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { useTranslation } from '../i18n/index.ts'
import { cn, IconButton, Separator } from '../ui/index.ts'
import { isComposing } from '../widgets/keyEvents.ts'
import { useCombobox } from '../widgets/useCombobox.ts'
import { useRowWindow } from '../widgets/useRowWindow.ts'
import type { TopicStatus } from '../wiki/wikiIndex.ts'
import { TopicStatusRing } from './TopicStatusMarks.tsx'

const ROW_PX = 30

export interface TopicPickerItem {
  rel: string
  title: string
  /** A topic without a status gets a grey mark. */
  status?: TopicStatus | undefined
}

export interface TopicPickerProps {
  topics: readonly TopicPickerItem[]
  /** The topic that is marked with a tick. */
  currentRel?: string | undefined
  placeholder?: string | undefined
  /** Shows a button that leads back. */
  onBack?: (() => void) | undefined
  onPick: (rel: string) => void
  onCreate?: ((title: string) => void) | undefined
  /** Adds the choice to remove the item from its topic. */
  onDetach?: (() => void) | undefined
}

interface Choice {
  key: string
  run: () => void
  content: ReactNode
}

export function TopicPicker(props: TopicPickerProps) {
  const { topics, currentRel, placeholder, onBack, onPick, onCreate, onDetach } = props
  const { t } = useTranslation('map')
  const [typed, setTyped] = useState('')
  /** The choice that the arrow keys or the pointer have reached. */
  const [reached, setReached] = useState<number | null>(null)
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => field.current?.focus({ preventScroll: true }), [])

  const query = typed.trim()
  const wanted = query.toLowerCase()
  const found = topics.filter(({ title }) => title.toLowerCase().includes(wanted))
  const { scroller, onScroll, drawn, setCurrent } = useRowWindow(found.length, wanted, ROW_PX)
  const choices: Choice[] = found.map(({ rel, title, status }) => ({
    key: rel,
    run: () => onPick(rel),
    content: (
      <>
        {status ? (
          <TopicStatusRing status={status} />
        ) : (
          <span className="m-[3.5px] size-[7px] shrink-0 rounded-full bg-line-2" />
        )}
        <MarkedTitle title={title} wanted={wanted} />
        {rel === currentRel && <Check role="img" aria-label={t('drawer.currentTopic')} className="text-ink-3" />}
      </>
    ),
  }))

  const canCreate = onCreate && query !== '' && !topics.some(({ title }) => title.toLowerCase() === wanted)
  if (canCreate) {
    choices.push({
      key: 'new',
      run: () => onCreate(query),
      content: (
        <>
          <Plus className="text-ink-3" />
          <span className="truncate">{t('drawer.createTopic', { title: query })}</span>
        </>
      ),
    })
  }
  const canDetach = onDetach && query === ''
  if (canDetach) {
    choices.push({
      key: 'none',
      run: onDetach,
      content: (
        <>
          <CircleDashed className="text-ink-3" />
          {t('drawer.detachToUnsorted')}
        </>
      ),
    })
  }

  // Until the user reaches a choice, Enter takes the only topic found, or else the new topic.
  const meant = query === '' ? -1 : found.length === 1 ? 0 : canCreate ? found.length : -1
  const marked = reached ?? meant
  const combobox = useCombobox({
    count: choices.length,
    marked,
    onMark(index) {
      setReached(index)
      setCurrent(index)
    },
    onPick: (index) => choices[index]?.run(),
  })

  function handleKey(event: KeyboardEvent): void {
    // A menu around the picker would use a letter to jump to one of its entries.
    if (isComposing(event) || (event.key !== 'Escape' && event.key !== 'Tab')) event.stopPropagation()
    combobox.field.onKeyDown(event)
  }

  function option(index: number) {
    const choice = choices[index]
    const isTopic = index < found.length
    return (
      // biome-ignore lint/a11y/useKeyWithClickEvents: the keys stay with the field
      <div
        key={choice?.key}
        role="option"
        tabIndex={-1}
        {...combobox.option(index)}
        onPointerMove={() => setReached(index)}
        onMouseDown={(event) => event.preventDefault()}
        onClick={choice?.run}
        style={isTopic ? { top: index * ROW_PX } : undefined}
        className={cn(
          'flex h-7.5 cursor-default items-center gap-2.5 rounded-badge px-2',
          isTopic && 'absolute inset-x-0',
          index === marked && 'bg-hover',
        )}
      >
        {choice?.content}
        <CornerDownLeft className={cn('ml-auto size-3 text-ink-3', index !== marked && 'invisible')} />
      </div>
    )
  }

  return (
    <>
      <div className="flex h-8.5 items-center gap-2 border-line border-b px-2.5">
        {onBack ? (
          <IconButton size="sm" label={t('drawer.back')} onClick={onBack} className="-mx-1.5">
            <ChevronLeft />
          </IconButton>
        ) : (
          <Search className="text-ink-2" />
        )}
        <input
          ref={field}
          {...combobox.field}
          aria-label={t('drawer.searchTopics')}
          placeholder={placeholder ?? (onCreate ? t('drawer.movePlaceholderCreate') : t('drawer.movePlaceholder'))}
          value={typed}
          onChange={(event) => {
            setTyped(event.target.value)
            setReached(null)
          }}
          onKeyDown={handleKey}
          className="h-full min-w-0 flex-1 bg-transparent outline-none placeholder:text-ink-3"
        />
      </div>
      <div role="listbox" id={combobox.listId} aria-label={t('drawer.searchTopics')} className="p-1">
        <div ref={scroller} onScroll={onScroll} tabIndex={-1} className="max-h-60 overflow-y-auto">
          <div className="relative" style={{ height: found.length * ROW_PX }}>
            {drawn.map(option)}
          </div>
        </div>
        {found.length === 0 && !canCreate && <p className="px-2 py-1.5 text-ink-3">{t('drawer.noTopics')}</p>}
        {(canDetach || (canCreate && found.length > 0)) && <Separator className="mx-2 my-1 w-auto!" />}
        {(canDetach || canCreate) && option(found.length)}
      </div>
    </>
  )
}

/** Shows the part of the title that matches the search in bold. */
export function MarkedTitle({ title, wanted }: { title: string; wanted: string }) {
  const start = title.toLowerCase().indexOf(wanted)
  const end = start + wanted.length
  return (
    <span title={title} className="truncate">
      {title.slice(0, start)}
      <b className="font-semibold">{title.slice(start, end)}</b>
      {title.slice(end)}
    </span>
  )
}

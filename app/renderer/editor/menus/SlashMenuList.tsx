// The menu that "/" opens.

import { i18n } from '../../i18n/index.ts'
import { cn, Kbd } from '../../ui/index.ts'
import { keepFocus } from '../../widgets/keepFocus.ts'
import { CaretPopup } from './CaretPopup.tsx'
import { SuggestionList } from './SuggestionList.tsx'
import type { LocalizedSlashItem } from './slashItems.ts'
import type { SuggestionMenuProps } from './suggestionMenu.ts'

/**
 * The first entry of a pair doubles as the React key, so it must stay unique. "as const" keeps the
 * second as a literal type, which lets i18n.t check it as a text key.
 */
const KEY_HINTS = [
  ['↑↓', 'editor:slash.select'],
  ['↵', 'editor:slash.insert'],
  ['Esc', 'editor:common.close'],
] as const

/**
 * The items arrive already filtered and translated by filterSlashItems, so the query serves just
 * to echo what was typed after the "/"; while it is empty, a paler hint stands in its place. Arrow
 * keys, Enter and Escape are not handled here: the footer merely names them, and the rows react to
 * the mouse alone. Since onPick receives the whole item, its steps and afterwards travel with it
 * to the command in slashMenu.ts.
 */
export function SlashMenuList({ query, anchor, ...list }: SuggestionMenuProps<LocalizedSlashItem>) {
  return (
    <CaretPopup
      anchor={anchor}
      role="menu"
      aria-label={i18n.t('editor:slash.label')}
      data-reference-suggestion
      className="w-80"
      onMouseDown={keepFocus}
    >
      <div className="flex h-8.5 shrink-0 items-center gap-2 border-line border-b px-3">
        <Kbd>/</Kbd>
        <span className={cn('truncate', !query && 'text-ink-3')}>{query || i18n.t('editor:slash.filterHint')}</span>
      </div>
      <SuggestionList
        {...list}
        keyOf={({ id }) => id}
        emptyText={i18n.t('editor:slash.empty')}
        className="max-h-[min(320px,50vh)]"
        rowClassName="py-1"
      >
        {({ icon: Icon, title, description }) => (
          <>
            <span className="grid size-8 shrink-0 place-items-center rounded-control border border-line bg-paper text-ink-2">
              <Icon />
            </span>
            <span className="min-w-0">
              <span className="block truncate">{title}</span>
              <span className="block text-ink-3 text-tiny">{description}</span>
            </span>
          </>
        )}
      </SuggestionList>
      <div className="flex shrink-0 gap-3 border-line border-t px-3 py-1.5 text-ink-3 text-tiny">
        {KEY_HINTS.map(([keys, text]) => (
          <span key={keys} className="flex items-center gap-1">
            <Kbd>{keys}</Kbd>
            {i18n.t(text)}
          </span>
        ))}
      </div>
    </CaretPopup>
  )
}

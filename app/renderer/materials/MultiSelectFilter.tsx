// One filter of a list. A click on an option selects only that one; its checkbox adds it to the others.

import { type KeyboardEvent, type ReactNode, useState } from 'react'
import { useTranslation } from '../i18n/index.ts'
import {
  Checkbox,
  cn,
  FilterButton,
  focusRingInside,
  Hint,
  Popover,
  PopoverContent,
  PopoverTrigger,
  SearchField,
  Separator,
} from '../ui/index.ts'

/**
 * Shows a button that opens a menu of options, each with a checkbox and a button for its name. The
 * selection belongs to the caller: it comes in as a list of values, and each change goes out
 * through onChange as a complete new list. The component itself remembers whether the menu is open
 * and what was typed in the search, which narrows the visible options without touching the
 * selection. Arrow keys are handled for the whole menu in one place, by moveFocus.
 */
export interface FilterOption {
  value: string
  label: string
  mark?: ReactNode
  hint?: string | undefined
  /** Draws a line below. */
  divider?: boolean | undefined
}

export interface MultiSelectFilterProps {
  label: string
  icon: ReactNode
  /** The width of the menu in pixels. */
  width: number
  options: readonly FilterOption[]
  /**
   * Values without a matching option are kept when a checkbox adds to the list, but they have no
   * name to show on the button.
   */
  selected: readonly string[]
  /** Left out for a filter without a search field. */
  searchPlaceholder?: string | undefined
  onChange: (selected: string[]) => void
}

export function MultiSelectFilter(props: MultiSelectFilterProps) {
  const { label, icon, width, options, selected, searchPlaceholder, onChange } = props
  const { t } = useTranslation('materials')
  const [isOpen, setIsOpen] = useState(false)
  const [typed, setTyped] = useState('')

  // The names come in the order of the options, not in the order of selection. If no selected
  // value has an option, the button shows its plain label and is not active.
  const names = options.filter(({ value }) => selected.includes(value)).map((option) => option.label)
  // Typing " Bio " finds "Biology". Blank input becomes an empty string, which each label
  // contains, so the whole list is shown.
  const wanted = typed.trim().toLowerCase()
  const found = options.filter((option) => option.label.toLowerCase().includes(wanted))

  // Closing also empties the search, so the menu opens with all its options next time. The click
  // on an option calls this too, instead of setting the flag alone.
  function changeOpen(open: boolean): void {
    setIsOpen(open)
    if (!open) setTyped('')
  }

  return (
    <Popover open={isOpen} onOpenChange={changeOpen}>
      <PopoverTrigger render={<FilterButton icon={icon} active={names.length > 0} className="max-w-80" />}>
        {names.length > 0 ? t('filters.active', { label, names: names.join(t('listSeparator')) }) : label}
      </PopoverTrigger>
      <PopoverContent aria-label={label} style={{ width }} onKeyDown={moveFocus} className="p-1">
        {searchPlaceholder !== undefined && (
          <SearchField
            label={searchPlaceholder}
            clearLabel={t('filters.clearSearch')}
            value={typed}
            onValueChange={setTyped}
            className="mb-1"
          />
        )}
        <ul className="max-h-75 overflow-y-auto">
          {found.map(({ value, mark, hint, divider, ...option }) => (
            <li key={value}>
              <div className="flex items-center overflow-clip rounded-badge pl-2 has-focus-visible:bg-hover hover:bg-hover">
                <Hint text={t('filters.multiSelect')} side="left">
                  <Checkbox
                    aria-label={t('filters.multiSelectOf', { label: option.label })}
                    checked={selected.includes(value)}
                    onCheckedChange={(checked) =>
                      onChange(checked ? [...selected, value] : selected.filter((other) => other !== value))
                    }
                  />
                </Hint>
                <button
                  type="button"
                  onClick={() => {
                    // Replaces the whole selection, so a click on the one option already selected
                    // leaves it selected; its checkbox takes it away.
                    onChange([value])
                    changeOpen(false)
                  }}
                  className={cn(
                    'ml-1 flex h-7.5 min-w-0 flex-1 cursor-default items-center gap-2 rounded-badge px-1.5 text-left',
                    focusRingInside,
                  )}
                >
                  {mark}
                  <span title={option.label} className="truncate">
                    {option.label}
                  </span>
                  {hint && <span className="ml-auto shrink-0 text-ink-3 text-small">{hint}</span>}
                </button>
              </div>
              {divider && wanted === '' && <Separator className="mx-2 my-1 w-auto!" />}
            </li>
          ))}
        </ul>
        {found.length === 0 && <p className="px-2 py-1.5 text-ink-3">{t('filters.noMatch')}</p>}
      </PopoverContent>
    </Popover>
  )
}

/**
 * The up and down keys move from option to option, or from checkbox to checkbox, and from the first one to the search
 * field.
 */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  // Other keys give undefined and keep their usual effect, such as typing in the search field.
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (!step) return
  // Otherwise the key would also scroll the list or move the cursor in the search field.
  event.preventDefault()
  const from = event.target as HTMLElement
  const search = event.currentTarget.querySelector<HTMLElement>('input[type=search]')
  // Coming from the search field, the focus goes to the names, not to the checkboxes.
  const kind = from.matches('[type=checkbox]') ? '[type=checkbox]' : 'button'
  const column = [...event.currentTarget.querySelectorAll<HTMLElement>(`li ${kind}`)]
  if (search) column.unshift(search)
  // With a search field and three options the column has indexes 0 to 3: up from the first option
  // goes from 1 to 0, the search field, and down from the last asks for 4, which does not exist,
  // so the focus stays. An element outside the column counts as -1, so down leads to the column's
  // first entry.
  column[column.indexOf(from) + step]?.focus()
}

// What every filter of the feeds' lists is made of: a dashed chip that shows what is chosen, and its rows of options.

import { type KeyboardEvent, type ReactNode, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import {
  Button,
  Checkbox,
  cn,
  FilterButton,
  Popover,
  PopoverContent,
  PopoverTrigger,
  Separator,
} from '../../ui/index.ts'

/** The most badges that a chip shows. For a longer choice, a single badge says "Multiple …". */
const MOST_BADGES = 2

interface ChipFace {
  icon: ReactNode
  label: string
}

export interface FilterChipProps extends ChipFace {
  badges: readonly string[]
  /** Given only where the chip's owner opens and closes it. */
  open?: boolean
  onOpenChange?(open: boolean): void
  className?: string
  children: ReactNode
}

export function FilterChip({ icon, label, badges, open, onOpenChange, className, children }: FilterChipProps) {
  return (
    <Popover open={open} onOpenChange={(isOpen) => onOpenChange?.(isOpen)}>
      <PopoverTrigger render={<FilterButton icon={icon} choice={badges} />}>{label}</PopoverTrigger>
      <PopoverContent
        aria-label={label}
        onKeyDown={moveAmongOptions}
        className={cn('flex w-52 flex-col p-1', className)}
      >
        {children}
      </PopoverContent>
    </Popover>
  )
}

export interface OptionRowProps {
  label: string
  mark?: ReactNode
  checked: boolean
  indeterminate?: boolean
  onToggle(): void
  className?: string | undefined
}

export function OptionRow({ label, mark, checked, indeterminate, onToggle, className }: OptionRowProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is a native one
    <label
      className={cn(
        'flex h-7.5 min-w-0 select-none items-center gap-2 overflow-clip rounded-badge px-2 hover:bg-hover has-focus-visible:bg-hover',
        className,
      )}
    >
      <Checkbox checked={checked} indeterminate={indeterminate} onCheckedChange={onToggle} />
      {mark}
      <span title={label} className="truncate">
        {label}
      </span>
    </label>
  )
}

/** The options of a chip that takes several. They scroll, and the row that clears them stays in view. */
export function OptionList({ onClear, children }: { onClear: (() => void) | undefined; children: ReactNode }) {
  const { t } = useTranslation('feeds')
  return (
    <>
      <div className="min-h-0 overflow-y-auto">{children}</div>
      {onClear && (
        <>
          <Separator className="mx-2 my-1 w-auto!" />
          <Button variant="ghost" size="sm" onClick={onClear}>
            {t('filter.clearFilter')}
          </Button>
        </>
      )}
    </>
  )
}

export interface ChipOption<Value> {
  value: Value
  label: string
}

export interface SingleChoiceChipProps<Value> extends ChipFace {
  options: ReadonlyArray<ChipOption<Value>>
  value: Value
  /** The value that filters nothing and has no badge. If it is not an option, a click on the ticked option sets it. */
  unfiltered: Value
  onChange(value: Value): void
}

export function SingleChoiceChip<Value>({
  options,
  value,
  unfiltered,
  onChange,
  ...face
}: SingleChoiceChipProps<Value>) {
  const [open, setOpen] = useState(false)
  const badges = options.filter((option) => option.value === value && value !== unfiltered).map(({ label }) => label)
  function choose(chosen: Value): void {
    const isUnticked = chosen === value && !options.some((option) => option.value === unfiltered)
    onChange(isUnticked ? unfiltered : chosen)
    setOpen(false)
  }
  return (
    <FilterChip {...face} badges={badges} open={open} onOpenChange={setOpen} className="w-44">
      {options.map((option) => (
        <OptionRow
          key={String(option.value)}
          label={option.label}
          checked={option.value === value}
          onToggle={() => choose(option.value)}
        />
      ))}
    </FilterChip>
  )
}

export interface MultiChoiceChipProps<Value> extends ChipFace {
  options: ReadonlyArray<ChipOption<Value>>
  selected: readonly Value[]
  badges: readonly string[]
  onChange(selected: Value[]): void
}

export function MultiChoiceChip<Value>({ options, selected, onChange, ...chip }: MultiChoiceChipProps<Value>) {
  return (
    <FilterChip {...chip} className="max-h-[min(--spacing(90),var(--available-height))] w-60">
      <OptionList onClear={selected.length > 0 ? () => onChange([]) : undefined}>
        {options.map(({ value, label }) => (
          <OptionRow
            key={String(value)}
            label={label}
            checked={selected.includes(value)}
            onToggle={() => onChange(toggled(selected, value))}
          />
        ))}
      </OptionList>
    </FilterChip>
  )
}

export function toggled<Value>(selected: readonly Value[], value: Value): Value[] {
  return selected.includes(value) ? selected.filter((other) => other !== value) : [...selected, value]
}

export function fewBadges(names: readonly string[], forMany: string): readonly string[] {
  return names.length > MOST_BADGES ? [forMany] : names
}

function moveAmongOptions(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  const boxes = [...event.currentTarget.querySelectorAll<HTMLElement>('[type=checkbox]')]
  if (!step || boxes.length === 0) return
  event.preventDefault()
  boxes[boxes.indexOf(event.target as HTMLElement) + step]?.focus()
}

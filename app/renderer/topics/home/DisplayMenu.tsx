// The header's choice of layout, grouping and order.

import { ChevronDown, Columns3, Folder, List } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { Button, cn, Popover, PopoverContent, PopoverTrigger, SegmentedControl, Separator } from '../../ui/index.ts'
import { TOPICS_LAYOUTS, type TopicsDisplayPrefs } from './topicsDisplay.ts'

/**
 * Renders a popover that edits one set of display preferences. It keeps no copy of them: a choice
 * goes to the caller through a callback, and is shown as chosen once new `prefs` come back. The
 * layout also decides whether grouping can be set, while the order can be set in all three
 * layouts. The icons are looked up by layout for both the trigger and the buttons, so a new layout
 * needs an entry here.
 */
const LAYOUT_ICONS = { folder: <Folder />, list: <List />, board: <Columns3 /> }

interface DisplayMenuProps {
  prefs: TopicsDisplayPrefs
  /** The map is shown instead of a layout, so no layout is marked as chosen. */
  mapOn: boolean
  /**
   * Also called for the layout that is already set. That matters while the map is shown, when the
   * button of that layout looks unpressed but can still be picked.
   */
  onPickLayout(layout: TopicsDisplayPrefs['layout']): void
  onSetGroup(group: TopicsDisplayPrefs['group']): void
  onSetSort(sort: TopicsDisplayPrefs['sort']): void
  /**
   * The button calls this through an arrow function, which keeps the click event out of its
   * arguments.
   */
  onReset(): void
}

export function DisplayMenu({ prefs, mapOn, onPickLayout, onSetGroup, onSetSort, onReset }: DisplayMenuProps) {
  const { t } = useTranslation('topics')
  // Null means that grouping can be set; a text both disables the control and explains why. With
  // 'folder' the note is null and the control works; with 'board' the label turns pale, the
  // control is disabled and the board's note appears below it. The stored group stays as it is,
  // and is still the value shown.
  const groupNote = { folder: null, list: t('display.listNote'), board: t('display.boardNote') }[prefs.layout]
  return (
    <Popover>
      <PopoverTrigger
        render={<Button variant="outline" />}
        aria-label={t('display.triggerLabel', { layout: t(`display.layout.${prefs.layout}`) })}
      >
        {LAYOUT_ICONS[prefs.layout]}
        <span className="@max-2xl:hidden">{t('display.trigger')}</span>
        <ChevronDown className="-mr-1 size-3.5 text-ink-3" />
      </PopoverTrigger>
      <PopoverContent align="end" aria-label={t('display.options')} className="flex w-75 flex-col gap-3 p-3 pb-2">
        <fieldset aria-label={t('display.layoutLabel')} className="grid grid-cols-3 gap-2">
          {TOPICS_LAYOUTS.map((layout) => (
            <Button
              key={layout}
              variant="ghost"
              size="sm"
              aria-pressed={!mapOn && layout === prefs.layout}
              onClick={() => onPickLayout(layout)}
              className="h-14 flex-col gap-1 border-line aria-pressed:border-accent-line"
            >
              {LAYOUT_ICONS[layout]}
              {t(`display.layout.${layout}`)}
            </Button>
          ))}
        </fieldset>
        <Separator />
        <div>
          <Setting label={t('display.group')} disabled={groupNote !== null}>
            <SegmentedControl
              label={t('display.group')}
              disabled={groupNote !== null}
              value={prefs.group}
              onValueChange={onSetGroup}
              options={[
                { value: 'status', label: t('display.groupByStatus') },
                { value: 'none', label: t('display.noGroup') },
              ]}
            />
          </Setting>
          {groupNote && <p className="mt-1 text-right text-ink-3 text-tiny">{groupNote}</p>}
        </div>
        <Setting label={t('display.sort')}>
          <SegmentedControl
            label={t('display.sort')}
            value={prefs.sort}
            onValueChange={onSetSort}
            options={[
              { value: 'recent', label: t('display.sortRecent') },
              { value: 'name', label: t('display.sortName') },
            ]}
          />
        </Setting>
        <Separator />
        <Button variant="ghost" size="sm" onClick={() => onReset()} className="-mt-1 self-end">
          {t('display.reset')}
        </Button>
      </PopoverContent>
    </Popover>
  )
}

/**
 * `disabled` only makes the label paler. A control passed as `children` has to be disabled by the
 * caller as well, as the grouping does.
 */
function Setting({ label, disabled, children }: { label: string; disabled?: boolean; children: ReactNode }) {
  return (
    <div className="flex items-center justify-between gap-3">
      <span className={cn('text-ink-2', disabled && 'text-ink-4')}>{label}</span>
      {children}
    </div>
  )
}

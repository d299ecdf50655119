// Menus drawn open beside each other, for comparison.

import { Check, ChevronRight, CircleDot, Pencil, Pin, Trash2 } from 'lucide-react'
import { menuLabel, menuLine, menuPopup, menuRow } from '../classes.ts'
import {
  cn,
  Select,
  SelectContent,
  SelectGroup,
  SelectItem,
  SelectLabel,
  SelectSeparator,
  SelectTrigger,
  SelectValue,
} from '../index.ts'
import { useText } from './text.ts'

/**
 * Sets a working select beside menus that are only drawn: plain elements with the shared class
 * names from classes.ts, which need no trigger and stay visible. Their highlighted and disabled
 * rows carry by hand the data attributes that those class names look for. All of them read the
 * same class names, so a change there shows here at once.
 */
export function Menus() {
  const t = useText()
  // The select's options and the drawn copy below it both read these texts, so they cannot drift
  // apart. The keys have to match the `value` of the select's items.
  const items = { status: t('按状态', 'By status'), none: t('不分组', 'No groups'), reset: t('恢复默认', 'Reset') }
  // The delete row must recolour its icon as well as its text: `menuRow` gives icons their own
  // grey, and `cn` lets the later class replace it.
  return (
    <div className="flex flex-wrap items-start gap-5">
      <div className="w-47.5">
        <Select items={items} defaultValue="status">
          <SelectTrigger aria-label={t('分组', 'Group')}>
            <SelectValue />
          </SelectTrigger>
          <SelectContent>
            <SelectGroup>
              <SelectLabel>{t('分组', 'Group')}</SelectLabel>
              <SelectItem value="status">{items.status}</SelectItem>
              <SelectItem value="none">{items.none}</SelectItem>
            </SelectGroup>
            <SelectSeparator />
            <SelectItem value="reset" disabled>
              {items.reset}
            </SelectItem>
          </SelectContent>
        </Select>
        <div className={cn(menuPopup, 'mt-1')}>
          <div className={menuLabel}>{t('分组', 'Group')}</div>
          <div className={menuRow} data-highlighted="">
            {items.status}
            <Check className="ml-auto" />
          </div>
          <div className={menuRow}>{items.none}</div>
          <div className={menuLine} />
          <div className={menuRow} data-disabled="">
            {items.reset}
          </div>
        </div>
      </div>
      <div className={cn(menuPopup, 'w-52.5')}>
        <div className={menuRow}>
          <Pin />
          {t('固定到侧栏', 'Pin to sidebar')}
        </div>
        <div className={menuRow} data-highlighted="">
          <CircleDot />
          {t('研究状态', 'Research status')}
          <ChevronRight className="ml-auto" />
        </div>
        <div className={menuRow}>
          <Pencil />
          {t('重命名主题', 'Rename topic')}
        </div>
        <div className={menuLine} />
        <div className={cn(menuRow, 'text-destructive [&>svg]:text-destructive')}>
          <Trash2 />
          {t('删除主题', 'Delete topic')}
        </div>
      </div>
    </div>
  )
}

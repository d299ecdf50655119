// The bar that floats above a running module: its place in the page, editing its texts or its code, and deleting it.
import { MODULE_WIDTH_MAX, type ModuleAttrs, type ModuleLayout } from '@quillmere/core/wikiModuleSpec.ts'
import { Code, GripVertical, PanelLeft, PanelRight, RectangleHorizontal, TextCursorInput, Trash2 } from 'lucide-react'
import { useTranslation } from '../../i18n/index.ts'
import {
  cn,
  IconButton,
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
  Separator,
} from '../../ui/index.ts'

const MODULE_LAYOUT_OPTIONS = [
  { layout: 'left', label: 'module.layoutLeft', Icon: PanelLeft },
  { layout: 'block', label: 'module.layoutBlock', Icon: RectangleHorizontal },
  { layout: 'right', label: 'module.layoutRight', Icon: PanelRight },
] as const
const MODULE_WIDTH_CHOICES = [25, 33, 40, 50, 60, 75, 100]
/** The width of a module that moves beside the text: at full width it would leave the text no room. */
const FLOATING_WIDTH = 50

export interface ModuleToolbarProps {
  attrs: ModuleAttrs
  /**
   * True if the bar always shows. Otherwise it does so only while the pointer or the focus is in the `group/module`
   * around it.
   */
  staysVisible: boolean
  isTextEditing: boolean
  onChange(change: Partial<ModuleAttrs>): void
  onToggleTextEditing(): void
  onEditCode(): void
  onDelete(): void
  /**
   * Returns the page's text, which gets the focus after a width was chosen, since the user's next key may be the one
   * that undoes the choice.
   */
  getPageText(): HTMLElement | null
}

export function ModuleToolbar(props: ModuleToolbarProps) {
  const { attrs, staysVisible, isTextEditing, onChange } = props
  const { t } = useTranslation('editor')
  const widths = [...new Set([...MODULE_WIDTH_CHOICES, attrs.width])].sort((one, other) => one - other)
  const hasEditableText = attrs.format === 'react' && /\bEditableText\b/.test(attrs.code)

  function setModuleLayout(layout: ModuleLayout): void {
    onChange(layout !== 'block' && attrs.width === MODULE_WIDTH_MAX ? { layout, width: FLOATING_WIDTH } : { layout })
  }

  return (
    // The padding joins the bar to the module, so that the pointer can cross over without losing it.
    <div
      className={cn(
        'absolute bottom-full z-sticky pb-1.5 font-sans transition-opacity duration-150',
        attrs.layout === 'right' ? 'right-0' : 'left-0',
        'group-has-data-has-focus/module:pointer-events-auto group-has-data-has-focus/module:opacity-100',
        !staysVisible &&
          'pointer-events-none opacity-0 group-focus-within/module:pointer-events-auto group-focus-within/module:opacity-100 group-hover/module:pointer-events-auto group-hover/module:opacity-100 has-data-popup-open:opacity-100',
      )}
    >
      <div
        role="toolbar"
        aria-label={t('module.toolbar')}
        className="flex items-center gap-0.5 rounded-bar bg-paper p-0.75 shadow-menu"
      >
        <ModuleDragHandle />
        <Divider />
        {MODULE_LAYOUT_OPTIONS.map(({ layout, label, Icon }) => (
          <IconButton
            key={layout}
            size="sm"
            hintSide="top"
            label={t(label)}
            pressed={attrs.layout === layout}
            onClick={() => setModuleLayout(layout)}
          >
            <Icon />
          </IconButton>
        ))}
        <Select value={attrs.width} onValueChange={(width) => width !== null && onChange({ width })}>
          <SelectTrigger
            aria-label={t('module.widthLabel')}
            className="h-7 w-17 gap-0 border-transparent px-1.5 text-ink-2 text-small tabular-nums hover:border-transparent hover:bg-hover"
          >
            <SelectValue>{percent}</SelectValue>
          </SelectTrigger>
          <SelectContent finalFocus={(closedBy) => closedBy === 'keyboard' || props.getPageText()}>
            {widths.map((width) => (
              <SelectItem key={width} value={width}>
                {percent(width)}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
        <Divider />
        {hasEditableText && (
          <IconButton
            size="sm"
            hintSide="top"
            label={t(isTextEditing ? 'module.finishTextEditing' : 'module.editText')}
            hint={isTextEditing ? undefined : t('module.textEditingHint')}
            pressed={isTextEditing}
            onClick={props.onToggleTextEditing}
          >
            <TextCursorInput />
          </IconButton>
        )}
        <IconButton size="sm" hintSide="top" label={t('module.editCode')} onClick={props.onEditCode}>
          <Code />
        </IconButton>
        <IconButton size="sm" hintSide="top" label={t('module.delete')} onClick={props.onDelete}>
          <Trash2 />
        </IconButton>
      </div>
    </div>
  )
}

export function ModuleDragHandle() {
  const { t } = useTranslation('editor')
  return (
    <span
      data-drag-handle
      draggable
      title={t('module.drag')}
      className="grid h-7 w-6 shrink-0 cursor-grab place-items-center rounded-control text-ink-3 hover:bg-hover hover:text-ink"
    >
      <GripVertical className="pointer-events-none" />
    </span>
  )
}

const Divider = () => <Separator orientation="vertical" className="mx-0.5 my-1" />

const percent = (width: number): string => `${width}%`

// The bar of actions beside a selection.

import { Toolbar } from '@base-ui/react/toolbar'
import { Copy, Highlighter, Languages, Quote } from 'lucide-react'
import { Fragment } from 'react'
import { AskAiOrbIcon } from '../../assistant/AskAiOrbIcon.tsx'
import { useTranslation } from '../../i18n/index.ts'
import { cn, focusRingInside, Hint } from '../../ui/index.ts'
import { BELOW, placeActionBar, type SelectionAnchor } from './placement.ts'
import { SelectionPopup } from './SelectionPopup.tsx'

/**
 * A divider of one pixel stands between two buttons, which the width of the bar has to include.
 */
const ACTION_BUTTON_WIDTH = 56
const TWO_BUTTONS_WIDTH = 128
/**
 * Used both to test whether the hint fits and as its real width, so the two cannot differ.
 */
const ACTION_HINT_WIDTH = 168
const HINT_GAP = 8

export interface SelectionActionBarProps extends SelectionAnchor {
  containerWidth: number
  onTranslate: () => void
  onSave: () => void
  /** An action that a reader does not offer has no button. */
  onCopy?: (() => void) | undefined
  onCite?: (() => void) | undefined
  onAskAi?: (() => void) | undefined
  /** A short text shown beside the bar. */
  hint?: string | undefined
}

export function SelectionActionBar({ containerWidth, hint, ...props }: SelectionActionBarProps) {
  const { t } = useTranslation(['reader', 'editor'])
  // The order here is the order on the bar. Each name is also the end of a translation key, such
  // as actionBar.cite, so a renamed action needs its text renamed as well.
  const actions = [
    { name: 'cite', icon: <Quote />, run: props.onCite },
    { name: 'translate', icon: <Languages />, run: props.onTranslate },
    { name: 'excerpt', icon: <Highlighter />, run: props.onSave },
    { name: 'copy', icon: <Copy />, run: props.onCopy },
    { name: 'ask', icon: <AskAiOrbIcon size={14} />, run: props.onAskAi },
  ] as const
  // Translating and saving are required props, so at least two buttons remain.
  const offered = actions.filter(({ run }) => run)
  // Five buttons take 5 * 57 - 1 = 284 pixels, which is five times 56 and four dividers. Two
  // buttons would get only 113 by that sum and have a width of their own.
  const width = offered.length === 2 ? TWO_BUTTONS_WIDTH : offered.length * (ACTION_BUTTON_WIDTH + 1) - 1
  // The rest of the props still holds x, y and yBottom, which serve as the anchor.
  const { clampedX, topPx, transform } = placeActionBar(props, width, containerWidth)
  // The side decides from where the bar slides in and where the tooltips open.
  const isBelow = transform === BELOW
  // clampedX is the middle of the bar, so half its width leads to its right edge. In a container
  // of 800, a bar of 284 at 480 needs 480 + 142 + 8 + 168 = 798 and has the hint on its right. At
  // 483 it would need 801, and the hint goes to the left.
  const hintFits = clampedX + width / 2 + HINT_GAP + ACTION_HINT_WIDTH <= containerWidth

  // The 44 pixels are the bar's height of 36 and a margin of 8. In a box 600 high, a bar meant to
  // start at 610 starts at 556 instead.
  return (
    <SelectionPopup
      // A selection that reaches past the lower edge must not take the bar with it.
      style={{ width, left: clampedX, top: `min(${topPx}px, 100% - 44px)`, transform }}
    >
      <div
        className={cn(
          'select-none transition-[opacity,translate] duration-150 ease-out starting:opacity-0',
          isBelow ? 'starting:translate-y-1' : 'starting:-translate-y-1',
        )}
      >
        <Toolbar.Root
          aria-label={t('editor:selectionBar.label')}
          className="flex h-9 items-center overflow-hidden rounded-bar bg-popover/92 text-popover-foreground shadow-menu backdrop-blur-md"
        >
          {offered.map(({ name, icon, run }, i) => (
            <Fragment key={name}>
              {i > 0 && <span className="h-5 w-px bg-line" />}
              {/* The hint appears on the side that is away from the selection. */}
              <Hint text={t(`actionBar.${name}`)} side={isBelow ? 'bottom' : 'top'}>
                <Toolbar.Button
                  onClick={run}
                  className={cn(
                    'flex h-full min-w-0 flex-1 cursor-default flex-col items-center justify-center gap-px whitespace-nowrap text-tiny leading-3.5 transition-colors duration-120 hover:bg-hover active:bg-press [&>svg]:h-3.5',
                    name === 'cite' && 'font-semibold',
                    focusRingInside,
                  )}
                >
                  {icon}
                  {t(`actionBar.${name}`)}
                </Toolbar.Button>
              </Hint>
            </Fragment>
          ))}
        </Toolbar.Root>
        {hint && (
          <p
            style={{ width: ACTION_HINT_WIDTH }}
            className={cn(
              'pointer-events-none absolute top-0 grid h-9 items-center text-balance rounded-bar bg-popover/92 px-3 text-ink-2 text-tiny leading-3.5 shadow-menu backdrop-blur-md',
              hintFits ? 'left-full ml-2' : 'right-full mr-2 text-right',
            )}
          >
            {hint}
          </p>
        )}
      </div>
    </SelectionPopup>
  )
}

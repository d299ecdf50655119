// A button that shows only an icon: its label is read aloud and appears as the tooltip.

import { Button, type ButtonProps } from './Button.tsx'
import { Hint } from './Tooltip.tsx'

export interface IconButtonProps extends Omit<ButtonProps, 'size' | 'aria-label' | 'aria-pressed'> {
  label: string
  /** The tooltip, where it says more than the label, for example why the button is disabled. */
  hint?: string | undefined
  keys?: string | undefined
  hintSide?: 'top' | 'bottom' | 'left' | 'right'
  /** Set for buttons that stay pressed. */
  pressed?: boolean | undefined
  /** 32, 28 or 20 px. */
  size?: 'default' | 'sm' | 'xs'
}

const sizes = { default: 'icon', sm: 'icon-sm', xs: 'icon-xs' } as const

export function IconButton({
  label,
  hint,
  keys,
  hintSide,
  pressed,
  size = 'default',
  variant = 'ghost',
  ...props
}: IconButtonProps) {
  return (
    <Hint text={hint ?? label} keys={keys} side={hintSide}>
      <Button
        aria-label={label}
        aria-pressed={pressed}
        size={sizes[size]}
        variant={variant}
        // A disabled button that cannot be reached could not say why it is disabled.
        focusableWhenDisabled
        {...props}
      />
    </Hint>
  )
}

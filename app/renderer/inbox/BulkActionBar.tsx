// What can be done with the selected rows of a list. It floats in the nearest positioned box.

import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from '../i18n/index.ts'
import { Button, type ButtonProps, cn, FloatingBar, IconButton, Separator } from '../ui/index.ts'

export function BulkActionBar({ onClear, children }: { onClear(): void; children: ReactNode }) {
  const { t } = useTranslation('feeds')
  return (
    <FloatingBar label={t('bulk.label')}>
      {children}
      <Separator orientation="vertical" className="my-1.5" />
      <IconButton label={t('bulk.clear')} onClick={onClear}>
        <X />
      </IconButton>
    </FloatingBar>
  )
}

export function BulkButton({ variant = 'ghost', className, ...props }: ButtonProps) {
  return (
    <Button
      variant={variant}
      size="sm"
      className={cn('h-8', variant === 'ghost' && 'text-ink', className)}
      {...props}
    />
  )
}

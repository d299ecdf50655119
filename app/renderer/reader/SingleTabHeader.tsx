// A tab strip with one tab, so that a source opened on its own looks like every other open document.

import { X } from 'lucide-react'
import { useTranslation } from '../i18n/index.ts'
import { IconButton, Truncate } from '../ui/index.ts'

/**
 * The tab is permanently selected and has no click handler, as there is no other to switch to. The
 * close button stands outside the tab list, which should hold only tabs. It is hidden by opacity
 * rather than removed, so that the keyboard can still reach it, and focus makes it visible.
 */
export function SingleTabHeader({ title, onClose }: { title: string; onClose: () => void }) {
  const { t } = useTranslation('page')
  return (
    <div className="flex h-9 shrink-0 items-end bg-hover pl-[calc(var(--gutter)-10px)]">
      <div className="group flex h-7.5 max-w-60 items-center gap-1.5 rounded-t-menu bg-paper pr-2 pl-2.5">
        <div role="tablist" aria-label={t('tabs.label')} className="min-w-0">
          <div role="tab" aria-selected="true" tabIndex={0} className="font-semibold text-small">
            <Truncate text={title} />
          </div>
        </div>
        <IconButton
          size="xs"
          label={t('tabs.closeNamed', { title })}
          hint={t('tabs.close')}
          onClick={onClose}
          className="opacity-0 focus-visible:opacity-100 group-hover:opacity-100"
        >
          <X />
        </IconButton>
      </div>
    </div>
  )
}

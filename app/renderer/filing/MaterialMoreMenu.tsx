// The "⋯" button of a source, with the menu of its actions.

import { Copy, Ellipsis, FolderInput, Trash2 } from 'lucide-react'
import { useTranslation } from '../i18n/index.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  IconButton,
} from '../ui/index.ts'
import { copyTextWithToast } from '../widgets/copyTextWithToast.ts'

export interface MaterialMoreMenuProps {
  /**
   * Used only for the menu entry that copies it to the clipboard.
   */
  bookId: string
  /**
   * Goes into the button's accessible label, so that the buttons of several sources can be told
   * apart. The visible hint is the same for all.
   */
  title: string
  onAssign: () => void
  /**
   * The menu deletes nothing itself. Any confirmation is up to the owner.
   */
  onDelete: () => void
  tabIndex?: number
  className?: string
}

/**
 * `button` collects what is left of the props, `tabIndex` and `className`, and hands them to the
 * icon button. A prop added to the interface but not destructured here would end up there too.
 */
export function MaterialMoreMenu({ bookId, title, onAssign, onDelete, ...button }: MaterialMoreMenuProps) {
  const { t } = useTranslation('materials')
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        render={
          <IconButton label={t('actions.moreFor', { title })} hint={t('actions.more')} {...button}>
            <Ellipsis />
          </IconButton>
        }
      />
      <DropdownMenuContent align="end" className="min-w-49">
        <DropdownMenuItem onClick={onAssign}>
          <FolderInput />
          {t('actions.assignTopic')}
        </DropdownMenuItem>
        <DropdownMenuItem onClick={() => copyTextWithToast(bookId, t('actions.copiedId'), t('actions.copyIdFailed'))}>
          <Copy />
          {t('actions.copyId')}
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem variant="destructive" onClick={onDelete}>
          <Trash2 />
          {t('actions.delete')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

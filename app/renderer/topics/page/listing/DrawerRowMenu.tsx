// The "⋯" menu of a row in a topic's listing. "Move to another topic…" turns the menu itself into the topic picker.

import { ChevronRight, Ellipsis, FolderInput } from 'lucide-react'
import { type ComponentProps, type ReactNode, useState } from 'react'
import { TopicPicker } from '../../../filing/TopicPicker.tsx'
import { useTranslation } from '../../../i18n/index.ts'
import {
  buttonVariants,
  cn,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../../ui/index.ts'
import { useWikiIndexStore } from '../../../wiki/useWikiIndexStore.ts'
import type { MoveTarget } from '../moveTargets.ts'

interface DrawerRowMenuProps {
  label: string
  /** The topic that lists the row; the picker leaves it out. */
  topicRel: string
  onMove(target: MoveTarget): void
  /** Returns the entries of the menu, with `moveItem` among them. */
  children(moveItem: ReactNode): ReactNode
}

const BUTTON_CLASS = cn(
  buttonVariants({ variant: 'ghost', size: 'icon-sm' }),
  'absolute right-1 opacity-0 group-focus-within/row:opacity-100 group-hover/row:opacity-100 aria-expanded:opacity-100',
)

/** A plain button until it is first pressed: a listing has hundreds, and a menu costs more than the rest of its row. */
export function DrawerRowMenu(props: DrawerRowMenuProps) {
  const { t } = useTranslation('map')
  const [isWanted, setIsWanted] = useState(false)
  const button = { 'aria-label': props.label, title: t('drawer.more'), className: BUTTON_CLASS, children: <Ellipsis /> }
  if (isWanted) return <OpenedMenu {...props} button={button} />
  return <button type="button" aria-haspopup="menu" {...button} onClick={() => setIsWanted(true)} />
}

function OpenedMenu({ button, topicRel, onMove, children }: DrawerRowMenuProps & { button: ComponentProps<'button'> }) {
  const { t } = useTranslation('map')
  const [open, setOpen] = useState(true)
  const [isPicking, setIsPicking] = useState(false)

  function move(target: MoveTarget): void {
    setOpen(false)
    onMove(target)
  }

  return (
    <DropdownMenu
      open={open}
      onOpenChange={(isOpen) => {
        if (isOpen) setIsPicking(false)
        setOpen(isOpen)
      }}
    >
      <DropdownMenuTrigger render={<button type="button" {...button} />} />
      <DropdownMenuContent align="end" className={isPicking ? 'w-88 p-0' : 'min-w-50'}>
        {isPicking ? (
          <MoveTargetPicker topicRel={topicRel} onBack={() => setIsPicking(false)} onMove={move} />
        ) : (
          children(
            <DropdownMenuItem closeOnClick={false} onClick={() => setIsPicking(true)}>
              <FolderInput />
              {t('drawer.moveToOther')}
              <ChevronRight className="ml-auto" />
            </DropdownMenuItem>,
          )
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

function MoveTargetPicker(props: Pick<DrawerRowMenuProps, 'topicRel' | 'onMove'> & { onBack(): void }) {
  const { topicRel, onMove, onBack } = props
  const topics = useWikiIndexStore(({ index }) => index.byType.question)
    .filter(({ rel }) => rel !== topicRel)
    .sort((a, b) => (b.mtimeMs ?? -1) - (a.mtimeMs ?? -1))
    .map(({ rel, title }) => ({ rel, title }))
  return (
    <TopicPicker
      topics={topics}
      onBack={onBack}
      onPick={(rel) => onMove({ rel })}
      onCreate={(newTitle) => onMove({ newTitle })}
    />
  )
}

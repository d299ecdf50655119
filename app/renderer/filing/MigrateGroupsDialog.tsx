// The dialog that asks which of the library's old groups become topics. Its owner converts them and closes it.

import { useState } from 'react'
import { useTranslation } from '../i18n/index.ts'
import {
  Button,
  Checkbox,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../ui/index.ts'

export interface LegacyGroup {
  id: string
  name: string
  /**
   * May be empty. Such a group is marked as empty and starts unticked, but the user can still tick
   * it.
   */
  bookIds: readonly string[]
}

interface MigrateGroupsProps {
  groups: readonly LegacyGroup[]
  /**
   * Receives the ids in the order in which they were ticked, not in the order of the list. With a
   * and c chosen, unticking a and ticking it again gives c, a.
   */
  onConfirm(groupIds: readonly string[]): Promise<unknown>
}

/**
 * The inner dialog is mounted only while `open` is true. Each opening therefore starts with a
 * fresh choice, taken from the groups as they are then.
 */
export function MigrateGroupsDialogHost(
  props: MigrateGroupsProps & { open: boolean; onOpenChange(open: boolean): void },
) {
  const { open, onOpenChange, ...dialog } = props
  return (
    <Dialog open={open} onOpenChange={(isOpen) => onOpenChange(isOpen)}>
      {open && <MigrateGroupsDialog {...dialog} onCancel={() => onOpenChange(false)} />}
    </Dialog>
  )
}

function MigrateGroupsDialog({ groups, onConfirm, onCancel }: MigrateGroupsProps & { onCancel(): void }) {
  const { t } = useTranslation('topics')
  // The initializer runs once per mount, so later changes to `groups` do not alter the choice. For
  // groups with 3, 0 and 1 sources, the first and the third start ticked.
  const [chosen, setChosen] = useState(() => groups.filter(({ bookIds }) => bookIds.length > 0).map(({ id }) => id))
  const [isConverting, setIsConverting] = useState(false)

  async function confirm(): Promise<void> {
    setIsConverting(true)
    // The button stops being busy whether the conversion succeeds or fails. Closing the dialog is
    // left to the owner, which sets `open`.
    await onConfirm(chosen).finally(() => setIsConverting(false))
  }

  return (
    <DialogContent className="max-h-[80dvh]">
      <DialogHeader>
        <DialogTitle>{t('migrateGroups.title')}</DialogTitle>
        <DialogDescription>{t('migrateGroups.description')}</DialogDescription>
      </DialogHeader>
      <DialogBody className="px-4 pb-2">
        {groups.map(({ id, name, bookIds }) => (
          // biome-ignore lint/a11y/noLabelWithoutControl: Checkbox is an input
          <label key={id} className="flex h-9 select-none items-center gap-3 rounded-control px-2 hover:bg-hover">
            <Checkbox
              checked={chosen.includes(id)}
              onCheckedChange={(isOn) => setChosen(isOn ? [...chosen, id] : chosen.filter((other) => other !== id))}
            />
            <span title={name} className="truncate font-medium font-serif text-title">
              {name}
            </span>
            {bookIds.length === 0 && (
              <span className="ml-auto shrink-0 text-ink-3 text-small">{t('migrateGroups.empty')}</span>
            )}
          </label>
        ))}
      </DialogBody>
      <DialogFooter divided>
        <Button variant="outline" onClick={onCancel}>
          {t('cancel')}
        </Button>
        <Button busy={isConverting} disabled={chosen.length === 0} onClick={confirm}>
          {t('migrateGroups.confirm')}
        </Button>
      </DialogFooter>
    </DialogContent>
  )
}

// Lets the user choose a folder for feeds, and create or rename folders there.

import { Check, Folder, FolderMinus, Pencil, Plus } from 'lucide-react'
import { type ComponentProps, type ReactElement, useLayoutEffect, useRef, useState } from 'react'
import type { FeedFolder } from '../../feeds/feed.ts'
import { useTranslation } from '../../i18n/index.ts'
import {
  Command,
  CommandInput,
  CommandItem,
  CommandList,
  IconButton,
  Popover,
  PopoverContent,
  PopoverTrigger,
  RenameField,
} from '../../ui/index.ts'
import { CREATE_FOLDER_VALUE, folderPickerOptions, isFolderNameTaken } from './folderChoices.ts'

interface FolderListProps {
  folders: readonly FeedFolder[]
  /** Null means no folder. Undefined for feeds from several folders, and for feeds that are not followed yet. */
  current?: string | null | undefined
  hint?: string | undefined
  /** Not called for the current folder. */
  onPick(folderId: string | null): void
  onCreate(name: string): void
  /** Renames a folder. If it is missing, folders cannot be renamed here. */
  onRename?: ((folderId: string, name: string) => void) | undefined
}

type Placement = Pick<ComponentProps<typeof PopoverContent>, 'side' | 'align' | 'anchor' | 'finalFocus'>

export interface FolderPickerProps extends FolderListProps, Placement {
  /** The button that opens the picker. Without one, give `anchor`, `open` and `onOpenChange`. */
  trigger?: ReactElement
  open?: boolean
  onOpenChange?(open: boolean): void
}

export function FolderPicker(props: FolderPickerProps) {
  const { folders, current, hint, onPick, onCreate, onRename, trigger, open, onOpenChange, ...placement } = props
  const { t } = useTranslation('feeds')
  const [isOpen, setIsOpen] = useState(false)
  function setOpen(next: boolean): void {
    setIsOpen(next)
    onOpenChange?.(next)
  }
  /** While the picker fades out, a second Enter would make a second folder. */
  function closeWith(choose: () => void): void {
    if (!(open ?? isOpen)) return
    setOpen(false)
    choose()
  }
  return (
    <Popover open={open ?? isOpen} onOpenChange={setOpen}>
      {trigger && <PopoverTrigger render={trigger} />}
      <PopoverContent aria-label={t('picker.label')} sideOffset={6} className="flex flex-col p-0" {...placement}>
        <FolderList
          folders={folders}
          current={current}
          hint={hint}
          onRename={onRename}
          onPick={(folderId) => closeWith(() => folderId !== current && onPick(folderId))}
          onCreate={(name) => closeWith(() => onCreate(name))}
        />
      </PopoverContent>
    </Popover>
  )
}

function FolderList({ folders, current, hint, onPick, onCreate, onRename }: FolderListProps) {
  const { t } = useTranslation('feeds')
  const search = useRef<HTMLInputElement>(null)
  const [typed, setTyped] = useState('')
  const [renamedId, setRenamedId] = useState<string | null>(null)
  const { choices, canCreate, query, defaultValue } = folderPickerOptions(folders, typed)
  const listed = [...choices.map(({ value }) => value), ...(canCreate ? [CREATE_FOLDER_VALUE] : [])]
  const { resetHighlight, ...highlight } = useHighlight(listed, defaultValue)

  function finishRenaming(folderId: string, name: string | null): Promise<string> | undefined {
    if (name !== null && isFolderNameTaken(folders, folderId, name)) return Promise.resolve(t('picker.nameTaken'))
    if (name !== null) onRename?.(folderId, name)
    setRenamedId(null)
    search.current?.focus()
    return undefined
  }

  return (
    <Command label={t('picker.searchAria')} shouldFilter={false} {...highlight}>
      <CommandInput
        ref={search}
        placeholder={t('picker.searchPlaceholder')}
        value={typed}
        onValueChange={(text) => {
          setTyped(text)
          resetHighlight()
        }}
        className={hint && 'border-b-0'}
      />
      {hint && <p className="border-line border-b px-3 pb-2 text-ink-3 text-small">{hint}</p>}
      <CommandList label={t('filter.folder')} className="max-h-[min(280px,50vh)]">
        {choices.map(({ value, folderId, name }) =>
          folderId !== null && folderId === renamedId ? (
            <div key={value} className="flex h-7.5 items-center px-1">
              <RenameField
                label={t('picker.newName')}
                value={name}
                onDone={(newName) => finishRenaming(folderId, newName)}
              />
            </div>
          ) : (
            <CommandItem
              key={value}
              value={value}
              aria-label={name}
              aria-current={folderId === current}
              onSelect={() => onPick(folderId)}
            >
              {folderId === null ? <FolderMinus className="text-ink-3" /> : <Folder className="text-ink-3" />}
              <span className="flex min-w-0 flex-1 items-center gap-1.5">
                <span className="truncate">{name}</span>
                {folderId === current && <Check className="size-3.5 shrink-0 text-primary" />}
              </span>
              {onRename && folderId !== null && <RenameButton name={name} onClick={() => setRenamedId(folderId)} />}
            </CommandItem>
          ),
        )}
        {canCreate && (
          <CommandItem value={CREATE_FOLDER_VALUE} onSelect={() => onCreate(query)}>
            <Plus className="text-ink-3" />
            <span className="truncate">{t('picker.create', { name: query })}</span>
          </CommandItem>
        )}
      </CommandList>
    </Command>
  )
}

/** Returns props for the list that keep its highlight on `defaultValue` until keys or the pointer move it. */
function useHighlight(listed: readonly string[], defaultValue: string) {
  const [moved, setMoved] = useState<string | null>(null)
  const isUserMoving = useRef(false)
  // The list highlights its first entry on its own after each letter. Changing its value again takes that back.
  useLayoutEffect(() => {
    if (moved !== null && !isUserMoving.current) setMoved(null)
  }, [moved])
  function noteUserMove(): void {
    isUserMoving.current = true
  }
  return {
    value: moved !== null && listed.includes(moved) ? moved : defaultValue,
    onValueChange: setMoved,
    onKeyDownCapture: noteUserMove,
    onPointerMoveCapture: noteUserMove,
    resetHighlight(): void {
      isUserMoving.current = false
      setMoved(null)
    },
  }
}

/** A click or Enter on the button must not choose the entry around it. */
function RenameButton({ name, onClick }: { name: string; onClick(): void }) {
  const { t } = useTranslation('feeds')
  return (
    <IconButton
      size="xs"
      label={t('picker.renameAria', { name })}
      hint={t('picker.rename')}
      onKeyDown={(event) => event.key === 'Enter' && event.stopPropagation()}
      onClick={(event) => {
        event.stopPropagation()
        onClick()
      }}
      className="opacity-0 focus-visible:opacity-100 group-hover/item:opacity-100 [@media(hover:none)]:opacity-100"
    >
      <Pencil />
    </IconButton>
  )
}

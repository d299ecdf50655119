// The menu that creates a summary, a concept or an entity. The last two need a name, which is typed in the menu itself.

import type { KnowledgeKind } from '@quillmere/core/wiki/pageTypes.ts'
import { ChevronLeft, Feather, Lightbulb, Shapes } from 'lucide-react'
import { type KeyboardEvent, type ReactElement, type ReactNode, useEffect, useId, useRef, useState } from 'react'
import { useTranslation } from '../i18n/index.ts'
import {
  cn,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  IconButton,
} from '../ui/index.ts'
import { isComposing } from '../widgets/keyEvents.ts'
import { checkKnowledgeName, KNOWLEDGE_LABEL } from '../wiki/pages/knowledgePages.ts'
import type { WikiIndex } from '../wiki/wikiIndex.ts'

/**
 * The keys that the name field leaves to the surrounding menu. All others are stopped in
 * `handleKey`, including Enter, which the field handles itself.
 */
const MENU_KEYS = ['ArrowDown', 'ArrowUp', 'Escape', 'Tab']

export interface NewPageActions {
  /** New names are checked against this index. */
  index: WikiIndex
  onNewSummary(): void
  /**
   * Called only with a name the check found to be new, in the form the check returned rather than
   * as typed.
   */
  onNewKnowledge(kind: KnowledgeKind, name: string): void
  /**
   * Called instead of `onNewKnowledge` when the name already belongs to a page of this sort, so
   * that Enter opens it.
   */
  onOpenExisting(rel: string): void
}

interface NewPageMenuProps {
  actions: NewPageActions
  trigger: ReactElement
  align?: 'start' | 'end'
  className?: string
  /** Further entries, below the three. */
  children?: ReactNode
}

/**
 * One menu with two views: the list of entries, and the name field once a concept or an entity has
 * been chosen. `naming` decides which is shown, and the menu stays open across the switch.
 */
export function NewPageMenu({ actions, trigger, align = 'start', className, children }: NewPageMenuProps) {
  const [open, setOpen] = useState(false)
  const [naming, setNaming] = useState<KnowledgeKind | null>(null)
  // A ref, not state, because `finalFocus` reads it only when the menu closes and nothing drawn
  // depends on it.
  const wasGivenUp = useRef(false)
  return (
    <DropdownMenu
      open={open}
      onOpenChange={(isOpen, { reason }) => {
        // Opening runs this as well and leaves false here. When `onDone` later closes the menu by
        // setting `open` directly, the value is still false and the focus is not pulled back to
        // the trigger.
        wasGivenUp.current = reason === 'escape-key'
        // The view is reset on opening rather than on closing, so the name field does not turn
        // back into the list while the menu disappears.
        if (isOpen) setNaming(null)
        setOpen(isOpen)
      }}
    >
      <DropdownMenuTrigger render={trigger} />
      {/* After a choice, the focus goes to the page that opens. */}
      <DropdownMenuContent align={align} className={className} finalFocus={() => wasGivenUp.current}>
        {naming ? (
          <NewKnowledgeNameEntry
            kind={naming}
            actions={actions}
            onBack={() => setNaming(null)}
            onDone={() => setOpen(false)}
          />
        ) : (
          <>
            <NewPageMenuItems actions={actions} onNaming={setNaming} />
            {children}
          </>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * The summary needs no name, so its entry closes the menu as usual. The other two set
 * `closeOnClick` to false, because the name is typed in the same menu next.
 */
export function NewPageMenuItems(props: { actions: NewPageActions; onNaming(kind: KnowledgeKind): void }) {
  const { t } = useTranslation('map')
  return (
    <>
      <DropdownMenuItem onClick={() => props.actions.onNewSummary()}>
        <Feather />
        {t('drawer.newSummary')}
      </DropdownMenuItem>
      <DropdownMenuItem closeOnClick={false} onClick={() => props.onNaming('concept')}>
        <Lightbulb />
        {t('drawer.newConcept')}
      </DropdownMenuItem>
      <DropdownMenuItem closeOnClick={false} onClick={() => props.onNaming('entity')}>
        <Shapes />
        {t('drawer.newEntity')}
      </DropdownMenuItem>
    </>
  )
}

interface NameEntryProps {
  kind: KnowledgeKind
  actions: NewPageActions
  onBack(): void
  onDone(): void
}

export function NewKnowledgeNameEntry({ kind, actions, onBack, onDone }: NameEntryProps) {
  const { t } = useTranslation('map')
  const [typed, setTyped] = useState('')
  const field = useRef<HTMLInputElement>(null)
  const hintId = useId()
  // The entry that was clicked is gone once this view replaces the list, so the field takes the
  // focus as soon as it is mounted.
  useEffect(() => field.current?.focus(), [])

  const label = KNOWLEDGE_LABEL[kind].toLowerCase()
  // Worked out anew on each render, so the hint and the Enter key always go by the same verdict
  // for the current text and index.
  const verdict = checkKnowledgeName(actions.index, kind, typed)
  const isRefused = verdict.state === 'invalid' || verdict.state === 'taken'

  // Called only when the state is not `empty`. The refused states bring their own message.
  function hint(): string {
    if (verdict.state === 'new') return t('drawer.knowledgeEnterCreate', { label })
    if (verdict.state === 'exists') return t('drawer.knowledgeEnterOpen', { label, title: verdict.hit.title })
    return verdict.message
  }

  function handleKey(event: KeyboardEvent): void {
    // The menu would use a letter to jump to one of its entries.
    if (isComposing(event) || !MENU_KEYS.includes(event.key)) event.stopPropagation()
    // During composition, Enter confirms the input method's text and must not submit the name.
    if (isComposing(event) || event.key !== 'Enter') return
    event.preventDefault()
    // The menu stays open with the text in place, so the name can be corrected.
    if (verdict.state === 'empty' || isRefused) return
    // The menu is closed before the action runs, so it is already on its way out when a page
    // opens.
    onDone()
    if (verdict.state === 'exists') actions.onOpenExisting(verdict.hit.rel)
    else actions.onNewKnowledge(kind, verdict.name)
  }

  return (
    <div className="w-72">
      <div className="flex h-7.5 items-center gap-1.5">
        <IconButton size="sm" label={t('drawer.back')} onClick={onBack}>
          <ChevronLeft />
        </IconButton>
        <input
          ref={field}
          aria-label={t('drawer.knowledgeNamePlaceholder', { label })}
          aria-describedby={hintId}
          aria-invalid={isRefused}
          placeholder={t('drawer.knowledgeNamePlaceholder', { label })}
          spellCheck={false}
          value={typed}
          onChange={(event) => setTyped(event.target.value)}
          onKeyDown={handleKey}
          className="h-full min-w-0 flex-1 bg-transparent outline-none"
        />
      </div>
      {verdict.state !== 'empty' && (
        <>
          <DropdownMenuSeparator />
          <p id={hintId} className={cn('px-2 py-1 text-small', isRefused ? 'text-danger' : 'text-ink-3')}>
            {hint()}
          </p>
        </>
      )}
    </div>
  )
}

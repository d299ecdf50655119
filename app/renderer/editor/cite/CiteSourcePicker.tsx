// Asks which source or page the user wants to cite from. It only chooses: the editor starts the cite session.

import { useMemo, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import {
  Command,
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
  Dialog,
  DialogContent,
  DialogTitle,
} from '../../ui/index.ts'
import { type CandidateQuery, type CiteCandidate, collectCiteCandidates } from '../menus/linkCandidates.ts'

/**
 * The look of the mark before each row's title: a filled dot for a book, a smaller and differently
 * colored one for a concept, a rounded square for a summary, an outlined diamond for an entity.
 * Being a Record over the kinds, it stops compiling when a kind is added without a mark.
 */
const KIND_MARKERS: Record<CiteCandidate['kind'], string> = {
  book: 'size-2 rounded-full bg-ink-2',
  summary: 'size-2 rounded-[2px] bg-primary',
  concept: 'size-1.5 rounded-full bg-ink-4',
  entity: 'size-1.75 rotate-45 border border-ink-3',
}

/**
 * The caller gives everything the candidate search needs except the typed text, which the picker
 * keeps itself.
 */
interface CiteSourcePickerProps extends Omit<CandidateQuery, 'query'> {
  onCancel(): void
  onPick(candidate: CiteCandidate): void
}

/**
 * Neither callback closes the dialog from in here: it is rendered as open until the parent stops
 * rendering it.
 */
export function CiteSourcePicker({ index, books, currentRel, topicRel, onCancel, onPick }: CiteSourcePickerProps) {
  const { t } = useTranslation('editor')
  const [query, setQuery] = useState('')
  // This is the only filtering, since the command list's own is switched off below. Moving the
  // highlight re-renders without collecting again.
  const groups = useMemo(
    () => collectCiteCandidates({ index, books, currentRel, topicRel, query }),
    [index, books, currentRel, topicRel, query],
  )
  const [chosenRel, setChosenRel] = useState('')
  const candidates = groups.flatMap(({ items }) => items)
  // Worked out on each render, so a choice that has left the list needs no cleanup. With rows A,
  // B, C and B chosen, B is active; once the list shrinks to A and C, it is A. An empty list gives
  // undefined.
  const active = candidates.find(({ rel }) => rel === chosenRel) ?? candidates[0]

  function search(text: string): void {
    setQuery(text)
    // Otherwise a row chosen earlier that still matches would keep the highlight, and Enter would
    // pick it instead of the first match.
    setChosenRel('')
  }

  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || onCancel()}>
      {/* The dialog is at the top, so that the field stays where it is while the list shrinks. The editor takes the
          focus back. */}
      <DialogContent
        closeLabel={t('common.close')}
        finalFocus={false}
        className="mt-[calc(14vh-16px)] max-h-[calc(86dvh-16px)] max-w-130 gap-2 self-start px-0 pb-0"
      >
        <DialogTitle className="px-6">{t('citeDialog.title')}</DialogTitle>
        <Command
          label={t('citeDialog.searchPlaceholder')}
          shouldFilter={false}
          loop
          value={active?.rel ?? ''}
          onValueChange={setChosenRel}
        >
          <CommandInput
            value={query}
            onValueChange={search}
            placeholder={t('citeDialog.searchPlaceholder')}
            className="h-10 px-6"
          />
          <CommandList className="max-h-90 px-4">
            <CommandEmpty>{t('citeDialog.noMatch')}</CommandEmpty>
            {groups.map(({ label, items }) => (
              <CommandGroup key={label} heading={label}>
                {items.map((candidate) => (
                  <CommandItem
                    key={candidate.rel}
                    value={candidate.rel}
                    className="h-8"
                    onSelect={() => onPick(candidate)}
                  >
                    <CiteKindMarker kind={candidate.kind} />
                    <span title={candidate.title} className="flex-1 truncate font-medium font-serif">
                      {candidate.title}
                    </span>
                    <span className="shrink-0 text-ink-3 text-small">{candidate.detail}</span>
                  </CommandItem>
                ))}
              </CommandGroup>
            ))}
          </CommandList>
          <p className="shrink-0 border-line border-t px-6 py-2.5 text-ink-3 text-small">{t('citeDialog.hint')}</p>
        </Command>
      </DialogContent>
    </Dialog>
  )
}

/**
 * The marks differ in size, from 1.5 to 2 units, so each is centered in a fixed box of 4 to keep
 * the titles aligned.
 */
function CiteKindMarker({ kind }: Pick<CiteCandidate, 'kind'>) {
  return (
    <span className="grid size-4 shrink-0 place-items-center">
      <span className={KIND_MARKERS[kind]} />
    </span>
  )
}

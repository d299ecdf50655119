// The menu that "[[" opens.

import { escapeForRegEx } from '@tiptap/core'
import { i18n } from '../../i18n/index.ts'
import { keepFocus } from '../../widgets/keepFocus.ts'
import { CaretPopup } from './CaretPopup.tsx'
import type { LinkCandidate } from './linkCandidates.ts'
import { SuggestionList } from './SuggestionList.tsx'
import type { SuggestionMenuProps } from './suggestionMenu.ts'

/**
 * Only query and anchor are taken out here. The remaining props, such as items, active and onPick,
 * go on to SuggestionList, which draws the rows and reports picks. The query does no filtering at
 * this point; it just marks the matching part of each title. Rows are keyed by target because two
 * pages may share a title.
 */
export function LinkSuggestionMenu({ query, anchor, ...list }: SuggestionMenuProps<LinkCandidate>) {
  return (
    <CaretPopup
      anchor={anchor}
      role="menu"
      aria-label={i18n.t('editor:wikiLink.menuLabel')}
      data-reference-suggestion
      className="w-90"
      onMouseDown={keepFocus}
    >
      <SuggestionList
        {...list}
        keyOf={({ target }) => target}
        emptyText={i18n.t('editor:wikiLink.noMatch')}
        className="max-h-[min(360px,60vh)]"
        rowClassName="h-8 justify-between gap-4"
      >
        {({ title, detail }) => (
          <>
            <span title={title} className="truncate font-medium font-serif">
              <HighlightedTitle text={title} query={query} />
            </span>
            <span className="max-w-1/2 shrink-0 truncate text-ink-3 text-small">{detail}</span>
          </>
        )}
      </SuggestionList>
      <p className="shrink-0 whitespace-pre border-line border-t px-3 py-1.5 text-ink-3 text-tiny">
        {i18n.t('editor:wikiLink.hint')}
      </p>
    </CaretPopup>
  )
}

/**
 * Splits the title at each match, ignoring case, and wraps the matches: "Slab" with "ab" gives
 * "Sl", "ab" and an empty piece, so index 1 is marked. Escaping keeps a typed "(" or "." literal.
 */
export function HighlightedTitle({ text, query }: { text: string; query: string }) {
  // A blank query would make an empty pattern, which matches between all letters and would scatter
  // empty marks through the title.
  if (!query.trim()) return text
  // Every second piece is a match, because the pattern has a capturing group.
  return text.split(new RegExp(`(${escapeForRegEx(query.trim())})`, 'i')).map((piece, index) =>
    index % 2 === 0 ? (
      piece
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text have nothing else to tell them apart
      <mark key={index} className="bg-accent-soft text-accent">
        {piece}
      </mark>
    ),
  )
}

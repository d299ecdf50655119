// Finds a page or a source on the map by its title. One letter matches thousands, so only the rows in sight exist.

import { Search } from 'lucide-react'
import { type KeyboardEvent, useLayoutEffect, useMemo } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { cn, InputGroup, InputGroupInput } from '../../ui/index.ts'
import { keepFocus } from '../../widgets/keepFocus.ts'
import { isComposing } from '../../widgets/keyEvents.ts'
import { useCombobox } from '../../widgets/useCombobox.ts'
import { useRowWindow } from '../../widgets/useRowWindow.ts'
import type { RelationMap, RelationMapNode } from '../../wiki/relationMap.ts'
import { mapTypeLabelKey } from '../mapCategories.ts'
import { clamp } from './model/view.ts'
import { useMap, useMapState } from './useMap.ts'

/**
 * Rows are placed by index at multiples of this height, and the scrolling below counts with it
 * too. A row must therefore keep exactly this height, which is why both of its lines are
 * truncated.
 */
const ROW_HEIGHT = 46
/**
 * Holds 216 / 46, about 4.7 rows. The row that is cut off shows that the list goes on.
 */
const LIST_HEIGHT = 216

/**
 * Caches the lower-case titles for each array of nodes, so that typing does not convert thousands
 * of titles again. The array itself is the key: a new graph needs a new array, as titles changed
 * in place would not be noticed. An entry can be collected together with its array.
 */
const lowerCaseTitles = new WeakMap<RelationMap['nodes'], string[]>()

export function MapSearch() {
  const { t } = useTranslation('map')
  const { selection } = useMap()
  // The search lives in the store of the map, so the text survives when the map is mounted anew in
  // another frame.
  const { text, isOpen, activeIndex } = useMapState((state) => state.search)
  const { nodes } = useMapState((state) => state.inputs.graph)
  const scope = useMapState((state) => state.inputs.scope)
  // The scope works as a dependency because KnowledgeMap passes the same set object while its
  // members stay the same.
  const results = useMemo(() => findNodes(nodes, text, scope), [nodes, text, scope])
  // The stored index can lie past the end when typing shortens the list: index 7 with 3 results
  // marks row 2. With no results this is -1, which marks nothing, and onPick ignores a row without
  // a result.
  const active = Math.min(activeIndex, results.length - 1)
  const combobox = useCombobox({
    count: results.length,
    marked: active,
    isOpen,
    onMark: (row) => selection.showResults(true, row),
    onPick: (row) => results[row] && selection.pickResult(results[row]),
  })

  // The combobox sees each key first. Escape is then handled here only while the list is open, and
  // not during text composition, where it belongs to the input method.
  function onKeyDown(event: KeyboardEvent): void {
    combobox.field.onKeyDown(event)
    if (event.key !== 'Escape' || !isOpen || isComposing(event)) return
    selection.showResults(false)
    // Marks the key as used. With the list closed, Escape leaves this handler unmarked.
    event.preventDefault()
  }

  return (
    <div className="relative mr-auto w-60 max-w-full">
      <InputGroup>
        <Search />
        <InputGroupInput
          {...combobox.field}
          aria-label={t('knowledgeMap.searchLabel')}
          aria-autocomplete="list"
          placeholder={t('knowledgeMap.searchPlaceholder')}
          autoComplete="off"
          spellCheck={false}
          value={text}
          onChange={(event) => selection.typeSearch(event.target.value)}
          onFocus={() => selection.showResults(true)}
          onBlur={() => selection.showResults(false)}
          onKeyDown={onKeyDown}
        />
      </InputGroup>
      {isOpen && (
        <div className="absolute top-full left-0 z-bar mt-1 w-72 rounded-menu bg-paper p-1 shadow-menu">
          {results.length > 0 ? (
            <Results query={text} results={results} active={active} combobox={combobox} />
          ) : (
            <p id={combobox.listId} role="status" className="px-2 py-1.5 text-ink-3 text-small">
              {t('knowledgeMap.noMatches')}
            </p>
          )}
        </div>
      )}
    </div>
  )
}

interface ResultsProps {
  query: string
  results: readonly RelationMapNode[]
  active: number
  combobox: ReturnType<typeof useCombobox>
}

function Results({ query, results, active, combobox }: ResultsProps) {
  const { t } = useTranslation('map')
  const { selection } = useMap()
  const { scroller, onScroll, drawn, setCurrent } = useRowWindow(results.length, query, ROW_HEIGHT)
  // Runs before the browser paints, so the marked row does not first appear out of sight.
  useLayoutEffect(() => {
    setCurrent(active)
    const list = scroller.current
    // Scrolls no further than needed to show the whole active row. For row 10 the allowed range is
    // 11 * 46 - 216 = 290 to 460: a list at 0 moves to 290, one at 400 stays, and one at 600 goes
    // back to 460.
    if (list) list.scrollTop = clamp(list.scrollTop, (active + 1) * ROW_HEIGHT - LIST_HEIGHT, active * ROW_HEIGHT)
  }, [active, scroller, setCurrent])

  // The inner box has the height of all the results, so the scrollbar is right although few rows
  // exist. For the same reason each option states its position and the total: assistive technology
  // cannot count rows that are not in the document.
  return (
    <div
      ref={scroller}
      role="listbox"
      id={combobox.listId}
      tabIndex={-1}
      aria-label={t('knowledgeMap.searchLabel')}
      className="overflow-y-auto overscroll-contain"
      style={{ maxHeight: LIST_HEIGHT }}
      onMouseDown={keepFocus}
      onScroll={onScroll}
    >
      <div className="relative" style={{ height: results.length * ROW_HEIGHT }}>
        {drawn.map((row) => {
          const node = results[row]
          if (!node) return null
          return (
            <button
              key={node.id}
              type="button"
              role="option"
              tabIndex={-1}
              {...combobox.option(row)}
              aria-posinset={row + 1}
              aria-setsize={results.length}
              className={cn(
                'absolute inset-x-0 rounded-badge px-2 text-left',
                row === active ? 'bg-hover' : 'hover:bg-wash',
              )}
              style={{ top: row * ROW_HEIGHT, height: ROW_HEIGHT }}
              onClick={() => selection.pickResult(node)}
            >
              <span className="block truncate text-ui">
                <span className="text-ink-3 text-small">{t(mapTypeLabelKey(node.type))} · </span>
                <span className="font-serif">{node.title}</span>
              </span>
              <span className="block truncate text-ink-3 text-tiny">{node.page?.rel}</span>
            </button>
          )
        })}
      </div>
    </div>
  )
}

/**
 * Finds the query anywhere in a title: " Map " becomes "map" and matches "Roadmap". A blank query
 * finds nothing rather than everything, and a null scope means no limit. The results keep the
 * order of the graph; they are not ranked.
 */
function findNodes(nodes: RelationMap['nodes'], text: string, scope: ReadonlySet<string> | null): RelationMapNode[] {
  const query = text.trim().toLocaleLowerCase()
  if (query === '') return []
  const titles = lowerCaseTitles.get(nodes) ?? nodes.map(({ title }) => title.toLocaleLowerCase())
  lowerCaseTitles.set(nodes, titles)
  // Titles are matched to nodes by position, so the cached array must stay parallel to the nodes.
  return nodes.filter(({ id }, place) => titles[place]?.includes(query) && (!scope || scope.has(id)))
}

// The toolbar of a full map: the search, the filters by type and by topic, and the breadcrumb of a focused topic.

import { useMemo } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import {
  Breadcrumb,
  BreadcrumbItem,
  BreadcrumbLink,
  BreadcrumbList,
  BreadcrumbPage,
  BreadcrumbSeparator,
  cn,
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  FilterButton,
} from '../../ui/index.ts'
import { nodesById } from '../../wiki/relationMap.ts'
import { comparePaths } from '../../wiki/wikiIndex.ts'
import { MAP_CATEGORIES } from '../mapCategories.ts'
import { TypeFilterSwatch } from './drawing/MapGlyph.tsx'
import { MapSearch } from './MapSearch.tsx'
import { focusedRegionOf, type MapState } from './model/mapState.ts'
import { useMap, useMapState } from './useMap.ts'

/**
 * Stands for "no topic" in the radio group, whose other values are node ids. It must not equal any
 * of them.
 */
const ALL_TOPICS = ''

/**
 * The search box has an automatic right margin, which pushes the two filters to the far side of
 * the row.
 */
export function MapToolbar({ className }: { className: string }) {
  return (
    <div className={cn('flex shrink-0 flex-wrap items-center gap-2 border-line border-b', className)}>
      <MapSearch />
      <TypeFilter />
      <TopicFilter />
    </div>
  )
}

/**
 * Does not check whether a region is focused. Its callers render it only when one is, so a missing
 * title here can be read as the "Unsorted" region.
 */
export function MapBreadcrumb({ isSmall = false, className }: { isSmall?: boolean; className?: string }) {
  const { t } = useTranslation('map')
  const { selection } = useMap()
  // Undefined for a region without a node of its own. It then shows the translated name, without
  // the serif font that marks titles from the wiki.
  const title = useMapState((state) => focusedTopicOf(state)?.title)
  return (
    <Breadcrumb aria-label={t('knowledgeMap.breadcrumbLabel')} className={cn('min-w-0', className)}>
      <BreadcrumbList className={cn(isSmall && 'gap-1.5 text-small')}>
        <BreadcrumbItem>
          <BreadcrumbLink
            className={cn(isSmall && 'text-small')}
            render={<button type="button" />}
            onClick={selection.showAll}
          >
            {t('knowledgeMap.title')}
          </BreadcrumbLink>
        </BreadcrumbItem>
        <BreadcrumbSeparator>›</BreadcrumbSeparator>
        <BreadcrumbItem>
          <BreadcrumbPage className={cn(title !== undefined && 'font-serif')}>
            {title ?? t('knowledgeMap.unsorted')}
          </BreadcrumbPage>
        </BreadcrumbItem>
      </BreadcrumbList>
    </Breadcrumb>
  )
}

function TypeFilter() {
  const { t } = useTranslation('map')
  const { selection } = useMap()
  const types = useMapState((state) => state.types)
  // Compares counts only, so it relies on the set holding nothing but types from MAP_CATEGORIES.
  // One missing type is enough to show the filter as active.
  const isFiltering = types.size < MAP_CATEGORIES.length
  // The check marks follow the store. Each item asks the selection to toggle its type and ignores
  // the checked value that the menu passes, so the store alone decides what is on.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger render={<FilterButton active={isFiltering} />}>
        {t('knowledgeMap.typeFilter')} {t(isFiltering ? 'knowledgeMap.some' : 'knowledgeMap.all')}
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        {MAP_CATEGORIES.map(({ key, type }) => (
          <DropdownMenuCheckboxItem
            key={key}
            checked={types.has(type)}
            onCheckedChange={() => selection.toggleType(type)}
          >
            <TypeFilterSwatch type={type} on={types.has(type)} />
            {t(`categories.${key}`)}
          </DropdownMenuCheckboxItem>
        ))}
        <DropdownMenuSeparator />
        <DropdownMenuItem onClick={selection.showAllTypes}>{t('knowledgeMap.showAllTypes')}</DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

function TopicFilter() {
  const { t } = useTranslation('map')
  // Selects the node object held by the graph, which stays the same object while the graph and the
  // focused region do. A selector that built a new object here would give a different result each
  // time.
  const topic = useMapState(focusedTopicOf)
  return (
    <DropdownMenu>
      <DropdownMenuTrigger render={<FilterButton active={topic !== undefined} />}>
        {t('knowledgeMap.topicFilter')}{' '}
        <span className={cn('inline-block max-w-40 truncate align-bottom', topic && 'font-serif')}>
          {topic?.title ?? t('knowledgeMap.all')}
        </span>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="max-h-[min(288px,var(--available-height))] max-w-80">
        <TopicChoices chosen={topic?.id ?? ALL_TOPICS} />
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/** Rendered only while the menu is open. */
function TopicChoices({ chosen }: { chosen: string }) {
  // Since this part is mounted with the open menu, a closed menu costs no filtering or sorting
  // when the graph or the visible set changes.
  const { t } = useTranslation('map')
  const { selection } = useMap()
  const { nodes } = useMapState((state) => state.inputs.graph)
  // A topic that is not visible on the map now is not offered, so a choice cannot lead to a region
  // whose topic is hidden. When no topic is visible, only the "all" entry remains, without the
  // separator.
  const visible = useMapState((state) => state.scene.visible)
  // The filter makes a new array before the sort, which works in place. Sorting the nodes directly
  // would reorder the shared graph, and the search matches its cached titles to those nodes by
  // position.
  const topics = useMemo(
    () =>
      nodes
        .filter(({ id, type }) => type === 'question' && visible.has(id))
        .sort((a, b) => comparePaths(a.title, b.title)),
    [nodes, visible],
  )
  // Focusing a topic takes two calls, first the selection and then the zoom. The way back is a
  // single call to showAll, the same one that the breadcrumb uses.
  function focusTopic(id: string): void {
    selection.selectRegion(id)
    selection.zoomToRegion(id)
  }
  // The group is given its value but no change handler: the mark moves when the store does. The
  // items act on click instead, so picking the topic that is already chosen runs focusTopic again,
  // for example after the user has panned away.
  return (
    <DropdownMenuRadioGroup value={chosen}>
      <DropdownMenuRadioItem value={ALL_TOPICS} closeOnClick onClick={selection.showAll}>
        {t('knowledgeMap.all')}
      </DropdownMenuRadioItem>
      {topics.length > 0 && <DropdownMenuSeparator />}
      {topics.map(({ id, title }) => (
        <DropdownMenuRadioItem key={id} value={id} closeOnClick onClick={() => focusTopic(id)}>
          <span title={title} className="truncate font-serif">
            {title}
          </span>
        </DropdownMenuRadioItem>
      ))}
    </DropdownMenuRadioGroup>
  )
}

/** Returns undefined when no region is focused, or "Unsorted" is. */
function focusedTopicOf(state: MapState) {
  // A topic's region has the id of its question node, as focusTopic above shows, so the region id
  // can be looked up among the nodes.
  return nodesById(state.inputs.graph).get(focusedRegionOf(state) ?? '')
}

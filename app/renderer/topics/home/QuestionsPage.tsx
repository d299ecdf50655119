// The home of the topics that the user researches: all of them as folders, as a list, on a board or on the map.

import { Plus, Waypoints } from 'lucide-react'
import { useState } from 'react'
import { useStore } from 'zustand'
import { WikiRootChooser } from '../../filing/WikiRootChooser.tsx'
import { useTranslation } from '../../i18n/index.ts'
import type { ReaderOrigin } from '../../navigation/routes.ts'
import { Button, ScreenHeader, SearchField } from '../../ui/index.ts'
import { PageBreadcrumb } from '../../widgets/PageBreadcrumb.tsx'
import { useWikiRoot } from '../../wiki/useWikiRoot.ts'
import { DisplayMenu } from './DisplayMenu.tsx'
import { HomeBody } from './HomeBody.tsx'
import { createHomeStore, NO_SELECTION } from './homeState.ts'
import { useTopicsDisplay } from './topicsDisplay.ts'

export interface QuestionsPageProps {
  onOpenPage: (rel: string) => void
  onOpenBook: (bookId: string, from?: ReaderOrigin) => void
  onOpenWorkbenchHome: () => void
}

/**
 * Decides when the home starts afresh. With the roots null, "/a", "/b", the keys are "first",
 * "first", "/b": the arrival of "/a" keeps the state and the change to "/b" drops it. Going back
 * to "/a" gives "first" again, but as a new mount with an empty state.
 */
export function QuestionsPage(props: QuestionsPageProps) {
  const root = useWikiRoot()
  // The folder is not known yet right after the start. What the user does meanwhile counts for the first one.
  const [firstRoot, setFirstRoot] = useState(root)
  // Setting state while rendering makes React drop this pass and render again before it reaches
  // `Home`, so no pass with the wrong key is ever mounted. The condition is false from then on,
  // which prevents a loop.
  if (firstRoot === null && root !== null) setFirstRoot(root)
  // The key resets the selection and the open dialogs when the user chooses another wiki folder.
  return <Home key={root === firstRoot ? 'first' : root} root={root} {...props} />
}

/**
 * Draws the header and, below it, either the folder chooser or the topics. The header writes to
 * the store and `HomeBody` receives the same store, so both work on one state.
 */
function Home({ root, onOpenPage, onOpenBook, onOpenWorkbenchHome }: QuestionsPageProps & { root: string | null }) {
  const { t } = useTranslation(['topics', 'materials'])
  const { prefs, display } = useTopicsDisplay()
  // The function is passed, not called: React runs it once for each mount, so every new key brings
  // a new store.
  const [store] = useState(createHomeStore)
  // Only the query and the map switch are subscribed to here, so a change of the selection alone
  // does not redraw the header.
  const query = useStore(store, (state) => state.query)
  const mapOn = useStore(store, (state) => state.mapOn)

  // Typing in the search clears the selection and ends a rename, so no bulk action can reach
  // topics that the new query hides. Switching the map on or off does the same but keeps the
  // query, which is back in the field when the map closes.
  const actions = (
    <>
      {!mapOn && (
        <SearchField
          label={t('assign.search')}
          clearLabel={t('materials:filters.clearSearch')}
          value={query}
          onValueChange={(query) => store.setState({ query, editingRel: null, ...NO_SELECTION })}
          className="@max-2xl:w-40 w-55"
        />
      )}
      <DisplayMenu
        prefs={prefs}
        mapOn={mapOn}
        onPickLayout={(layout) => {
          // The layout is a display preference, while the map switch belongs to this visit. Both
          // must change, or the map would go on covering the layout just picked.
          display.update(() => ({ layout }))
          store.setState({ mapOn: false, editingRel: null })
        }}
        onSetGroup={(group) => display.update(() => ({ group }))}
        onSetSort={(sort) => display.update(() => ({ sort }))}
        onReset={display.reset}
      />
      <MapToggleButton
        on={mapOn}
        onToggle={() => store.setState({ mapOn: !mapOn, editingRel: null, ...NO_SELECTION })}
      />
      <Button
        title={t('newTopic')}
        disabled={root === null}
        onClick={() => store.setState({ newTopicStatus: '未解答' })}
      >
        <Plus />
        <span className="@max-xl:sr-only">{t('newTopic')}</span>
      </Button>
    </>
  )

  // Without a folder there is no `HomeBody` and the button for a new topic is disabled, but the
  // map switch and the display menu already work.
  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <ScreenHeader actions={actions} className="@container">
        <PageBreadcrumb
          label={t('home.navLabel')}
          items={[{ label: t('home.workspace'), onClick: onOpenWorkbenchHome }, { label: t('home.title') }]}
        />
      </ScreenHeader>
      <section aria-label={t('home.title')} className="flex min-h-0 flex-1 flex-col">
        {root === null ? (
          <div className="grid flex-1 place-items-center px-gutter pb-24">
            <WikiRootChooser hint={t('home.rootHint')} />
          </div>
        ) : (
          <HomeBody
            root={root}
            store={store}
            prefs={prefs}
            display={display}
            onOpenPage={onOpenPage}
            onOpenBook={(bookId) => onOpenBook(bookId, 'materials')}
          />
        )}
      </section>
    </div>
  )
}

/**
 * Keeps no state of its own: `on` comes from the store. The pressed look hangs on `aria-pressed`,
 * so the styling and what a screen reader announces cannot drift apart.
 */
function MapToggleButton({ on, onToggle }: { on: boolean; onToggle(): void }) {
  const { t } = useTranslation('topics')
  return (
    <Button
      variant="outline"
      aria-pressed={on}
      title={t('header.map')}
      onClick={onToggle}
      className="aria-pressed:border-accent-line aria-pressed:bg-accent-soft! aria-pressed:text-primary"
    >
      <Waypoints />
      <span className="@max-2xl:sr-only">{t('header.map')}</span>
    </Button>
  )
}

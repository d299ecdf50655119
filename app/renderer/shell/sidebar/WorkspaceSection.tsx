// The workspace in the sidebar: the overview, the sources, and the topics with the pinned ones below.
// Dropping a topic's card anywhere on this section pins the topic.

import { Library } from 'lucide-react'
import { useEffect } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { cn, NewDot, SidebarEntry } from '../../ui/index.ts'
import { pinnedTopicRels } from '../../wiki/topics/topicPins.ts'
import { useTopicPinsStore } from '../../wiki/topics/useTopicPinsStore.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { currentWorkspaceEntry } from './currentEntry.ts'
import { FoldButton } from './FoldButton.tsx'
import { PinnedTopics } from './PinnedTopics.tsx'
import { PAGE_PANEL_ID, type SidebarProps } from './props.ts'
import { usePinDrag } from './usePinDrag.ts'

/**
 * Works out a single current entry and compares each row with it, so two rows cannot be marked at
 * once. The heading has two roles: in the open sidebar it folds the list, and on the rail it opens
 * the workbench home. On the rail it also carries the unread dot, since the row for the sources is
 * not rendered there.
 */
export function WorkspaceSection(props: SidebarProps) {
  const { t } = useTranslation('sidebar')
  const root = useWikiStore((state) => state.root)
  const index = useWikiIndexStore((state) => state.index)
  const { pins, topicsOpen, pinnedOpen, setTopicsOpen, setPinnedOpen } = useTopicPinsStore()
  // Stays false until the books are loaded. The selector returns a plain boolean, so a change to
  // the books renders this section again only when the answer flips.
  const hasUnread = useBookStore(({ loaded, books }) => loaded && books.some((book) => book.firstOpenedAt === null))
  // Called once for the whole section: the handlers of the area sit on the section element, those
  // of the rows in the pinned list, and events from the rows bubble up to the area.
  const drag = usePinDrag()
  useFirstPins()

  // On the rail the list counts as folded, whatever topicsOpen says. The stored flag is left
  // alone, so the list comes back as it was when the sidebar opens.
  const workspaceOpen = props.open && topicsOpen
  const pinnedRels = pinnedTopicRels(pins, root, index)
  // Takes workspaceOpen and not topicsOpen; otherwise a row that the rail does not render could be
  // chosen, and no entry would be marked.
  const current = currentWorkspaceEntry({ ...props, workspaceOpen, pinnedOpen, pinnedRels })
  const toggleWorkspace = () => setTopicsOpen(!topicsOpen)
  // The frame drawn over the section during a drag ignores the pointer, so drag events still reach
  // the rows and the section beneath it.
  return (
    <section className="relative" {...drag.area}>
      <SidebarEntry
        level={0}
        icon={<Library />}
        label={t('workspace')}
        current={current === 'workspace'}
        expanded={props.open ? topicsOpen : undefined}
        controls={props.open ? undefined : PAGE_PANEL_ID}
        onOpen={props.open ? toggleWorkspace : props.onOpenWorkbenchHome}
        dot={!props.open && hasUnread && <NewDot label={t('sourcesHaveUnread')} />}
        trailing={
          <FoldButton
            open={topicsOpen}
            collapseLabel={t('collapseWorkspace')}
            expandLabel={t('expandWorkspace')}
            onToggle={toggleWorkspace}
          />
        }
      />
      {workspaceOpen && (
        <ul>
          <li>
            <SidebarEntry
              label={t('overview')}
              current={current === 'overview'}
              controls={PAGE_PANEL_ID}
              onOpen={props.onOpenWorkbenchHome}
            />
          </li>
          <li>
            <SidebarEntry
              label={t('sources')}
              current={current === 'sources'}
              controls={PAGE_PANEL_ID}
              onOpen={props.onOpenMaterials}
              trailing={hasUnread && <NewDot className="mr-0.75" label={t('unreadSources')} />}
            />
          </li>
          <li>
            <SidebarEntry
              label={t('topics')}
              current={current === 'topics'}
              controls={PAGE_PANEL_ID}
              onOpen={props.onOpenTopicsHome}
              trailing={
                <FoldButton
                  open={pinnedOpen}
                  collapseLabel={t('collapsePinned')}
                  expandLabel={t('expandPinned')}
                  onToggle={() => setPinnedOpen(!pinnedOpen)}
                />
              }
            />
            {pinnedOpen && (
              <PinnedTopics
                rels={pinnedRels}
                currentRel={current === 'pin' ? props.currentRel : null}
                drag={drag}
                onOpenTopic={props.onOpenTopic}
              />
            )}
          </li>
        </ul>
      )}
      {drag.isOverArea && (
        <span
          className={cn(
            'pointer-events-none absolute inset-x-2.5 bottom-0 z-sticky rounded-control border-2 border-accent',
            workspaceOpen ? 'top-8' : 'top-0',
          )}
        />
      )}
    </section>
  )
}

/** When a wiki folder is opened for the first time, pins the topics that were edited last. */
function useFirstPins(): void {
  const root = useWikiStore((state) => state.root)
  const { index, indexedRoot, loading, error } = useWikiIndexStore()
  const seedIfAbsent = useTopicPinsStore((state) => state.seedIfAbsent)
  useEffect(() => {
    // After a switch from one folder to another, the index may still belong to the old one until
    // indexedRoot catches up; without that comparison, the new folder would be given the old one's
    // topics. The effect runs again for each new index, so it relies on seedIfAbsent to leave
    // existing pins alone.
    if (root !== null && root === indexedRoot && !loading && !error) seedIfAbsent(root, index.byType.question)
  }, [root, indexedRoot, loading, error, index, seedIfAbsent])
}

// The gallery's page with the parts arranged as in the window: sidebar, header, a list with rows.

import { ChevronDown, Library, Plus, Rss, Settings } from 'lucide-react'
import { useState } from 'react'
import {
  ApplicationMark,
  AssistantDisc,
  Breadcrumb,
  BreadcrumbItem,
  BreadcrumbLink,
  BreadcrumbList,
  BreadcrumbPage,
  BreadcrumbSeparator,
  Button,
  IconButton,
  ListRow,
  NewDot,
  ScreenHeader,
  SearchField,
  Sidebar,
  SidebarEntry,
  TypeTile,
} from '../index.ts'
import { useText } from './text.ts'

/**
 * Puts the sidebar, header, rows and assistant disc together in a frame of fixed height, so that
 * their proportions can be judged as in the window. Whether the sidebar is open is kept here and
 * passed down to Places, which reports changes back. Which entry is current is known to Places
 * alone, so choosing one leaves the main area as it is.
 */
export function Frame() {
  const t = useText()
  const [open, setOpen] = useState(true)
  // Makes the search field work as a controlled input. The two rows below are fixed and are not
  // filtered by it.
  const [query, setQuery] = useState('')
  // `relative` ties the disc's absolute position to this frame instead of an outer box. `min-w-0`
  // lets the main area become narrower than its content when the sidebar takes more room.
  return (
    <div className="relative flex h-225">
      <Places open={open} onOpenChange={setOpen} />
      <main className="min-w-0 flex-1">
        <ScreenHeader
          actions={
            <>
              <SearchField
                className="w-55"
                label={t('搜索标题或来源', 'Search titles or sources')}
                clearLabel={t('清除', 'Clear')}
                value={query}
                onValueChange={setQuery}
              />
              <Button>
                <Plus />
                {t('导入资料', 'Import')}
              </Button>
            </>
          }
        >
          <Breadcrumb>
            <BreadcrumbList>
              <BreadcrumbItem>
                <BreadcrumbLink render={<button type="button" />}>{t('工作台', 'Workspace')}</BreadcrumbLink>
              </BreadcrumbItem>
              <BreadcrumbSeparator />
              <BreadcrumbItem>
                <BreadcrumbPage>{t('概览', 'Overview')}</BreadcrumbPage>
              </BreadcrumbItem>
            </BreadcrumbList>
          </Breadcrumb>
        </ScreenHeader>
        <div className="max-w-105 px-[calc(var(--gutter)-10px)] py-4">
          <ListRow
            tile={<TypeTile kind="epub" />}
            title={t('瓦尔登湖', 'Walden')}
            detail={t('资料 · EPUB', 'Source · EPUB')}
          />
          <ListRow
            tile={<TypeTile kind="topic" />}
            title={t('湖水为什么变绿', 'Why lakes turn green')}
            detail={t('主题 · 研究中', 'Topic · In progress')}
          />
        </div>
      </main>
      <AssistantDisc className="absolute right-6 bottom-6 shadow-disc" />
    </div>
  )
}

/**
 * Draws the sidebar in both widths. Folded, it leaves out the entries below the workspace and
 * keeps those that have an icon.
 */
function Places({ open, onOpenChange }: { open: boolean; onOpenChange: (open: boolean) => void }) {
  const t = useText()
  // Holds the id of the chosen entry. Folding does not reset it, because only the entries are
  // removed and not this component.
  const [current, setCurrent] = useState('overview')
  // Returns props to be spread into a SidebarEntry. Where the same element sets one of them again,
  // the later one wins: the workspace entry puts its own `current` after the spread. With `topics`
  // chosen, the folded sidebar thus marks the workspace, since the topics entry is not drawn.
  const entry = (id: string, zh: string, en: string) => ({
    label: t(zh, en),
    current: current === id,
    onOpen: () => setCurrent(id),
  })
  // One element used in three entries; React makes a separate button for each place.
  const fold = (
    <IconButton label={t('收起', 'Collapse')} size="xs">
      <ChevronDown />
    </IconButton>
  )
  // The mark's left padding depends on the rail's width. At the usual 16 px root size, 4.5rem is
  // 72 px, and 25 px of padding + 22 px of mark leaves 25 px on the right, so the mark is centred.
  // A new rail width needs a new padding.
  return (
    <Sidebar
      open={open}
      onOpenChange={onOpenChange}
      width="236px"
      railWidth="4.5rem"
      toggleLabel={open ? t('折叠侧栏', 'Collapse sidebar') : t('展开侧栏', 'Expand sidebar')}
      toggleHint={open ? t('折叠侧栏（⌘B）', 'Collapse sidebar (⌘B)') : t('展开侧栏（⌘B）', 'Expand sidebar (⌘B)')}
    >
      <div className={`flex h-12 items-center gap-2.25 ${open ? 'pl-4.5' : 'pl-6.25'}`}>
        <ApplicationMark className="size-5.5" />
        {open && <span className="font-semibold font-serif text-dialog text-ink">Quillmere</span>}
      </div>
      <nav className={`flex-1 ${open ? 'pt-2.5' : 'pt-5.5'}`}>
        <SidebarEntry
          level={0}
          icon={<Library />}
          dot={!open && <NewDot label={t('资料里有未读', 'Unread items in Sources')} />}
          trailing={fold}
          {...entry('workspace', '工作台', 'Workspace')}
          current={!open && current !== 'feeds'}
        />
        {open && (
          <>
            <SidebarEntry {...entry('overview', '概览', 'Overview')} />
            <SidebarEntry
              {...entry('sources', '资料', 'Sources')}
              trailing={<NewDot className="mr-0.75" label={t('有未读资料', 'Unread sources')} />}
            />
            <SidebarEntry {...entry('topics', '主题', 'Topics')} trailing={fold} />
            <SidebarEntry level={2} {...entry('lake', '湖水为什么变绿', 'Why lakes turn green')} />
            <SidebarEntry level={2} {...entry('type', '从雕版到活字', 'From woodblock to type')} />
          </>
        )}
        <SidebarEntry
          level={0}
          icon={<Rss />}
          className={open ? 'mt-3.5' : ''}
          dot={<NewDot label={t('订阅有新条目', 'New items in Feeds')} />}
          trailing={fold}
          {...entry('feeds', '订阅', 'Feeds')}
        />
      </nav>
      <SidebarEntry className="mb-2.5" icon={<Settings />} {...entry('settings', '设置', 'Settings')} />
    </Sidebar>
  )
}

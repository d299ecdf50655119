// The gallery's page of larger parts: rows, empty states, errors, bars and notices.

import { FolderInput, Plus, Trash2, X } from 'lucide-react'
import {
  Button,
  Checkbox,
  Command,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
  CommandSeparator,
  DropLine,
  EmptyState,
  ErrorState,
  FloatingBar,
  IconButton,
  ListRow,
  NewDot,
  Notice,
  RowReveal,
  Separator,
  SkeletonRows,
  StatusRing,
  TableRow,
  type TileKind,
  Truncate,
  TypeTile,
} from '../index.ts'
import { Section } from './Section.tsx'
import { useText } from './text.ts'

/**
 * Shows the kit's larger parts side by side with fixed sample content, so that each state can be
 * seen without bringing it about. The states come from props such as selected, dragged, tone and
 * data-show. The samples that need more than a few lines, the table and the topic chooser, have
 * their own components below and are placed in a Section like the others. Visible wording goes
 * through useText, so the page follows the language set in the context around it; nothing here
 * keeps state or reads real data.
 */
export function Patterns() {
  // The picker returns its second argument when the context holds 'en' and its first otherwise, so
  // the Chinese text must come first in each call. Words that are the same in both languages, such
  // as "PDF", are passed as they are.
  const t = useText()
  // From 1000px the grid has three columns, and the sections are ordered to fill them: table 2 +
  // list rows 1, then empty, loading and error at 1 each, then topic choice 1 + bars 2. The spans
  // use the same breakpoint as the columns, because a span of 2 in the narrow layout would create
  // a second column. The empty, loading and error samples share h-44 so that their row lines up.
  // The class static keeps the floating bar in the flow of its section, and the relative wrapper
  // gives the drop line a box of its own to be placed against.
  return (
    <div className="grid gap-x-7 gap-y-5 px-gutter py-6 min-[1000px]:grid-cols-3">
      <Section
        title={t('表格行：普通、未读、悬停、选中、聚焦', 'Table rows: plain, unread, hover, selected, focus')}
        className="min-[1000px]:col-span-2"
      >
        <Table />
      </Section>
      <Section title={t('列表行与拖动', 'List rows and dragging')}>
        <ListRow
          tile={<TypeTile kind="epub" />}
          title={t('瓦尔登湖', 'Walden')}
          detail={t('资料 · EPUB', 'Source · EPUB')}
        />
        <div className="relative">
          <DropLine edge="top" />
          <ListRow
            data-show="hover"
            tile={<TypeTile kind="output" />}
            title={t('磷从哪里来', 'Where the phosphorus comes from')}
            detail={t('总结 · 湖水为什么变绿', 'Summary · Why lakes turn green')}
          />
        </div>
        <ListRow
          dragged
          tile={<TypeTile kind="pdf" />}
          title={t('正在拖动的一行', 'The row being dragged')}
          detail="PDF"
        />
        <ListRow
          tile={<TypeTile kind="article" />}
          title="On the legibility of long lines, and other small cruelties of typography"
          detail={t('资料 · 网页文章 · 未归类', 'Source · Web article · Unsorted')}
        />
      </Section>
      <Section title={t('空', 'Empty')}>
        <EmptyState
          className="h-44 rounded-menu border border-line"
          title={t('写下接下来想做的事，回车添加。', 'Write what to do next and press Enter.')}
          description={t(
            '想研究的事点「开始研究」，会建成一个主题；主题阶段完成时，这条待办自动打勾。',
            'Choose “Start research” to turn a to-do into a topic. It is ticked when the topic is done for now.',
          )}
        />
      </Section>
      <Section title={t('加载', 'Loading')}>
        <SkeletonRows label={t('加载中', 'Loading')} className="h-44 rounded-menu border border-line p-2 px-4" />
      </Section>
      <Section title={t('出错', 'Error')}>
        <ErrorState
          className="h-44 rounded-menu border border-line"
          title={t('待办读取失败', 'The to-dos could not be read')}
          description={t(
            '为免盖掉文件里的内容，读不出来时不能编辑。',
            'They cannot be edited meanwhile, so that nothing in the file is overwritten.',
          )}
          retryLabel={t('重试', 'Retry')}
        />
      </Section>
      <Section title={t('选择主题', 'Choosing a topic')}>
        <TopicChoice />
      </Section>
      <Section title={t('浮动栏与横幅', 'Floating bar and notices')} className="min-[1000px]:col-span-2">
        <div className="flex flex-col gap-4">
          <FloatingBar label={t('所选资料', 'Selected sources')} className="static mx-0">
            <Button variant="ghost" size="sm" className="h-8 text-ink">
              <FolderInput />
              {t('放进主题…', 'Add to topic…')}
            </Button>
            <Button variant="destructive-ghost" size="sm" className="h-8">
              <Trash2 />
              {t('删除', 'Delete')}
            </Button>
            <Separator orientation="vertical" className="my-1.5" />
            <IconButton label={t('取消选择', 'Clear selection')}>
              <X />
            </IconButton>
          </FloatingBar>
          <Notice
            className="max-w-97"
            actions={
              <>
                <Button variant="outline" size="sm">
                  {t('载入磁盘版本', 'Load disk version')}
                </Button>
                <Button variant="ghost" size="sm">
                  {t('保留我的改动', 'Keep my changes')}
                </Button>
              </>
            }
          >
            {t(
              '这一页刚被别的程序改过，磁盘上的版本和你未保存的改动不一致。',
              'Another program just edited this page. The version on disk differs from your unsaved changes.',
            )}
          </Notice>
          <Notice tone="danger" className="max-w-97">
            {t('这一页没有保存。', 'This page was not saved.')}
          </Notice>
        </div>
      </Section>
    </div>
  )
}

/**
 * Draws one table row for each state, with the state's name in the last column. Some states come
 * from the row's data (show, isNew), others from its position in the array, so the data and the
 * markup below have to be changed together.
 */
function Table() {
  const t = useText()
  // The order matters: the markup treats index 2 as the hovered row and index 3 as the selected
  // one, so a row inserted before them would move those looks to the wrong labels. The title is
  // also the React key and the checkbox's accessible name, so titles must differ from each other
  // in both languages. A row without show passes undefined as data-show, and one without isNew
  // leaves its dot column empty but keeps the column's width.
  const rows: Array<{ kind: TileKind; title: string; source: string; state: string; show?: string; isNew?: boolean }> =
    [
      { kind: 'epub', title: t('梦溪笔谈', 'Dream Pool Essays'), source: 'EPUB', state: t('普通', 'Plain') },
      {
        kind: 'pdf',
        title: t('浅水湖泊的富营养化：五十年观测', 'Eutrophication of shallow lakes: fifty years of observation'),
        source: 'PDF',
        state: t('未读', 'Unread'),
        isNew: true,
      },
      {
        kind: 'transcript',
        title: t('湖泊的呼吸：与一位湖沼学者的对话', 'How a lake breathes: a conversation'),
        source: t('音视频', 'Audio/Video'),
        state: t('悬停', 'Hover'),
        show: 'hover',
      },
      { kind: 'epub', title: t('天工开物', 'The Works of Heaven'), source: 'EPUB', state: t('选中', 'Selected') },
      {
        kind: 'epub',
        title: t('朱自清散文集', 'Essays of Zhu Ziqing'),
        source: 'EPUB',
        state: t('聚焦', 'Focus'),
        show: 'focus',
      },
    ]
  // For index 3 both selected and checked are true, and for the others both are false, so row and
  // checkbox agree. RowReveal gets always for indexes 2 and 3: the hovered sample has to show its
  // checkbox with no pointer over it. A tabIndex of 0 puts each row in the Tab order, so real
  // focus can be compared with the sample that has data-show="focus".
  return (
    <div className="border-line border-t">
      {rows.map((row, index) => (
        <TableRow key={row.title} selected={index === 3} data-show={row.show} tabIndex={0}>
          <RowReveal always={index === 2 || index === 3} className="w-9.5 pl-2.5">
            <Checkbox aria-label={row.title} checked={index === 3} />
          </RowReveal>
          <TypeTile kind={row.kind} size="sm" />
          <span className="grid w-4.5 place-items-center">{row.isNew && <NewDot label={t('未读', 'Unread')} />}</span>
          <Truncate text={row.title} className="min-w-0 font-medium font-serif text-title" />
          <span className="ml-2.5 flex-1 text-ink-3 text-small">{row.source}</span>
          <span className="pr-11 text-ink-3 text-small">{row.state}</span>
        </TableRow>
      ))}
    </div>
  )
}

/**
 * A searchable list with one topic in each of two groups, whose rings show the statuses 'partial'
 * and 'open'. The search text is not held here; it stays inside Command.
 */
function TopicChoice() {
  const t = useText()
  // The last entry stands outside the groups, as it is an action and not a topic. forceMount keeps
  // it, and alwaysRender the line above it, while a search filters the topics, so a new topic can
  // be made even when nothing matches.
  return (
    <Command label={t('主题', 'Topics')} className="rounded-menu bg-popover shadow-menu">
      <CommandInput placeholder={t('搜索主题', 'Search topics')} />
      <CommandList>
        <CommandGroup heading={t('研究中', 'In progress')}>
          <CommandItem>
            <StatusRing status="partial" />
            {t('湖水为什么变绿', 'Why lakes turn green')}
          </CommandItem>
        </CommandGroup>
        <CommandGroup heading={t('待研究', 'To research')}>
          <CommandItem>
            <StatusRing status="open" />
            {t('冰湖与候鸟', 'Frozen lakes and birds')}
          </CommandItem>
        </CommandGroup>
        <CommandSeparator alwaysRender />
        <CommandItem forceMount>
          <Plus />
          {t('新建主题', 'New topic')}
        </CommandItem>
      </CommandList>
    </Command>
  )
}

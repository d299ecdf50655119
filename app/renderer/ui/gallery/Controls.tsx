// The gallery's page of controls: buttons, fields, switches, chips and menus.

import { AlignJustify, CalendarDays, Check, FileText, RefreshCw, Search, Undo2 } from 'lucide-react'
import { useState } from 'react'
import {
  AssistantDisc,
  Badge,
  Button,
  type ButtonProps,
  Checkbox,
  Chip,
  FilterButton,
  IconButton,
  Input,
  InputGroup,
  InputGroupInput,
  Kbd,
  NewDot,
  Progress,
  RadioGroup,
  RadioItem,
  SegmentedControl,
  Spinner,
  StatusRing,
  Switch,
  SwitchField,
  Tab,
  TabList,
  Tabs,
  TextField,
  type TileKind,
  TypeTile,
} from '../index.ts'
import { Menus } from './Menus.tsx'
import { Section } from './Section.tsx'
import { useText } from './text.ts'

/**
 * Lays out samples of the controls in two columns from a width of 1000 px, and in one column below
 * it. Each part draws its own group and fetches its own texts, so the parts take no props and
 * share no state. Most samples start from fixed values and keep what the user changes to
 * themselves. Looks that would need a pointer or the keyboard are asked for with `data-show`,
 * while disabled, busy and checked looks come from ordinary props.
 */
export function Controls() {
  // The Chinese text goes first and the English second. Both are plain strings, so the type
  // checker would not notice a swapped pair.
  const t = useText()
  // The left column is fixed at 660 px, and the right one takes what is left. Buttons brings its
  // own Section; the other parts get theirs here, so a new part needs one in exactly one of the
  // two places.
  return (
    <div className="grid gap-7 px-gutter py-6 min-[1000px]:grid-cols-[660px_1fr]">
      <div className="flex flex-col gap-4.5">
        <Buttons />
        <Section title={t('输入', 'Fields')}>
          <Fields />
        </Section>
        <Section title={t('勾选、单选、开关、分段', 'Checkboxes, radios, switches, segments')}>
          <Switches />
        </Section>
        <Section title={t('标签与筛选', 'Chips and filters')}>
          <Chips />
        </Section>
      </div>
      <div className="flex flex-col gap-4.5">
        <Section title={t('菜单、下拉、提示', 'Menus, selects, tooltips')}>
          <Menus />
        </Section>
        <Section title={t('标记与徽标', 'Marks and badges')}>
          <Marks />
        </Section>
        <Section title={t('标签页', 'Tabs')}>
          <Tabs defaultValue="file">
            <TabList>
              <Tab value="file" label={t('选择文件', 'Choose file')} />
              <Tab value="link" label={t('粘贴链接', 'Paste link')} />
              <Tab value="none" label={t('停用', 'Disabled')} disabled />
            </TabList>
          </Tabs>
        </Section>
        <Section title={t('进度与助手', 'Progress and assistant')}>
          <Moving />
        </Section>
      </div>
    </div>
  )
}

/**
 * Draws a table with one row per variant and one column per state. The grid places cells purely by
 * their order, so each full row must yield exactly seven of them.
 */
function Buttons() {
  const t = useText()
  // Each entry holds the row's name, the variant, the usual label and the label while busy. The
  // name is also part of the React keys of the row's cells.
  const rows: Array<[string, ButtonProps['variant'], string, string]> = [
    [t('主要', 'Main'), 'default', t('保存', 'Save'), t('保存中', 'Saving')],
    [t('次要', 'Other'), 'outline', t('取消', 'Cancel'), t('检查中', 'Checking')],
    [t('安静', 'Quiet'), 'ghost', t('清除筛选', 'Clear filters'), t('读取中', 'Reading')],
    [t('危险', 'Danger'), 'destructive', t('删除资料', 'Delete'), t('删除中', 'Deleting')],
    [t('灰底', 'Grey'), 'secondary', t('朗读', 'Read aloud'), t('读取中', 'Reading')],
    [t('链接', 'Link'), 'link', t('去获取', 'Get key'), t('读取中', 'Reading')],
  ]
  // These follow the order of the first four heads. They serve the variant rows and the icon row
  // alike, so a new state needs a new head and one more grid column. Disabled and busy are absent
  // because they are real props, drawn by separate buttons.
  const states = ['', 'hover', 'active', 'focus']
  // Six heads follow an empty cell, which makes the seven columns. The texts are used as keys, so
  // they must differ from each other in both languages.
  const heads = [
    t('默认', 'Default'),
    t('悬停', 'Hover'),
    t('按下', 'Active'),
    t('聚焦', 'Focus'),
    t('停用', 'Disabled'),
    t('进行中', 'Busy'),
  ]
  // A variant row is a flat array: 1 name + 4 states + 1 disabled + 1 busy = 7 cells. An element
  // around the row would count as a single cell and break the table. In the icon row, the pressed
  // and the busy button share a span for the same reason: apart, they would make eight cells and
  // push the next row along.
  return (
    <Section title={t('按钮', 'Buttons')}>
      <div className="grid grid-cols-[60px_repeat(6,1fr)] items-center justify-items-start gap-y-2.25 text-ink-3 text-small">
        <span />
        {heads.map((head) => (
          <span key={head}>{head}</span>
        ))}
        {rows.map(([name, variant, label, busy]) => [
          <span key={name}>{name}</span>,
          ...states.map((state) => (
            <Button key={`${name} ${state}`} variant={variant} data-show={state}>
              {label}
            </Button>
          )),
          <Button key={`${name} disabled`} variant={variant} disabled>
            {label}
          </Button>,
          <Button key={`${name} busy`} variant={variant} busy>
            {busy}
          </Button>,
        ])}
        <span>{t('图标', 'Icon')}</span>
        {states.map((state) => (
          <IconButton key={state} label={t('刷新', 'Refresh')} data-show={state}>
            <RefreshCw />
          </IconButton>
        ))}
        <IconButton label={t('刷新', 'Refresh')} hint={t('没有可刷新的源', 'There is no feed to refresh')} disabled>
          <RefreshCw />
        </IconButton>
        <span className="flex items-center gap-1">
          <IconButton label={t('目录', 'Contents')} pressed>
            <AlignJustify />
          </IconButton>
          <IconButton label={t('刷新中', 'Refreshing')} busy>
            <RefreshCw />
          </IconButton>
        </span>
        <span>{t('小号', 'Small')}</span>
        <Button size="sm" variant="outline">
          <Undo2 />
          {t('撤回', 'Undo')}
        </Button>
        <Button size="sm">
          <Check />
          {t('接受', 'Accept')}
        </Button>
      </div>
    </Section>
  )
}

/**
 * Six samples in three columns make two rows. The values are only defaults, so the fields can be
 * typed in, but the error is a constant and stays whatever is typed.
 */
function Fields() {
  const t = useText()
  return (
    <div className="grid grid-cols-3 gap-x-3 gap-y-2.25">
      <InputGroup>
        <Search />
        <InputGroupInput placeholder={t('搜索标题或来源', 'Search titles or sources')} />
      </InputGroup>
      <InputGroup data-show="hover">
        <Search />
        <InputGroupInput placeholder={t('悬停', 'Hover')} />
      </InputGroup>
      <Input data-show="focus" defaultValue={t('聚焦', 'Focus')} />
      <TextField
        label={t('主题名', 'Topic name')}
        labelHidden
        defaultValue={t('从雕版到活字', 'From woodblock to type')}
        error={t('已有同名主题「从雕版到活字」', 'A topic with this name exists')}
      />
      <Input placeholder={t('停用', 'Disabled')} disabled />
      <TextField
        label={t('主题名', 'Topic name')}
        labelHidden
        defaultValue={t('新建中的主题', 'A topic on its way')}
        busy
      />
    </div>
  )
}

/**
 * Shows the small choices side by side. All but the language segments are left to keep their own
 * state.
 */
function Switches() {
  const t = useText()
  // Only the segments read this. It is not handed to `useText`, so choosing EN here moves the
  // segment and leaves the page's texts alone. The union type limits it to the two option values.
  const [language, setLanguage] = useState<'zh' | 'en'>('zh')
  // The bare boxes and switches have no visible text, so this serves as their accessible name.
  // SwitchField takes the same word as its label.
  const name = t('选项', 'Option')
  // The radio group starts at `b`, which leaves `a` as the plain unselected sample, `c` for the
  // focus look and `d` for the disabled one.
  return (
    <div className="flex flex-wrap items-center gap-x-10 gap-y-3">
      <div className="flex gap-3.5">
        <Checkbox aria-label={name} />
        <Checkbox aria-label={name} data-show="hover" />
        <Checkbox aria-label={name} defaultChecked />
        <Checkbox aria-label={name} indeterminate />
        <Checkbox aria-label={name} data-show="focus" />
        <Checkbox aria-label={name} disabled />
        <Checkbox aria-label={name} disabled defaultChecked />
      </div>
      <RadioGroup defaultValue="b" aria-label={name} className="flex-row gap-3.5">
        <RadioItem value="a" aria-label="a" />
        <RadioItem value="b" aria-label="b" />
        <RadioItem value="c" aria-label="c" data-show="focus" />
        <RadioItem value="d" aria-label="d" disabled />
      </RadioGroup>
      <div className="flex gap-3.5">
        <Switch aria-label={name} />
        <Switch aria-label={name} defaultChecked />
        <Switch aria-label={name} disabled />
      </div>
      <SwitchField label={name} description={t('说明它打开了什么', 'Says what it turns on')} />
      <SegmentedControl
        label={t('语言', 'Language')}
        options={[
          { value: 'zh', label: '中文' },
          { value: 'en', label: 'EN' },
        ]}
        value={language}
        onValueChange={setLanguage}
      />
    </div>
  )
}

/**
 * The upper row shows chips, the lower one filter buttons: plain, active, and with a choice beside
 * the name. The click handlers are empty, as the samples lead nowhere.
 */
function Chips() {
  const t = useText()
  // The first two chips share this text, so that the hover look is the only difference between
  // them.
  const topic = t('湖水为什么变绿', 'Why lakes turn green')
  return (
    <div className="flex flex-col gap-2.5">
      <div className="flex flex-wrap gap-2">
        <Chip onClick={() => {}}>
          <StatusRing status="partial" />
          {topic}
        </Chip>
        <Chip onClick={() => {}} data-show="hover">
          <StatusRing status="partial" />
          {topic}
        </Chip>
        <Chip variant="current">
          <StatusRing status="partial" />
          {t('当前主题', 'This topic')}
        </Chip>
        <Chip variant="empty">{t('未归类', 'Unsorted')}</Chip>
      </div>
      <div className="flex flex-wrap gap-2">
        <FilterButton icon={<FileText />}>{t('格式', 'Format')}</FilterButton>
        <FilterButton icon={<FileText />} active>
          {t('格式：PDF', 'Format: PDF')}
        </FilterButton>
        <FilterButton icon={<CalendarDays />} choice={t('最近7天', 'Last 7 days')}>
          {t('时间', 'Time')}
        </FilterButton>
      </div>
    </div>
  )
}

function Marks() {
  const t = useText()
  // The type rejects a kind that TypeTile does not know, but does not ask for all of them. A kind
  // added there has to be added here by hand to be seen. Each value is also a React key, so none
  // may appear twice.
  const kinds: TileKind[] = ['epub', 'pdf', 'article', 'transcript', 'output', 'topic', 'excerpt', 'concept', 'entity']
  return (
    <div className="flex flex-wrap items-center gap-2">
      <Badge variant="secondary">EPUB</Badge>
      <Badge>{t('必填', 'Required')}</Badge>
      <Badge variant="ok">{t('已订阅', 'Followed')}</Badge>
      <Badge variant="warn">{t('已暂停', 'Paused')}</Badge>
      <Badge variant="destructive">{t('抓取失败', 'Failed')}</Badge>
      <NewDot label={t('有新内容', 'Something new')} />
      {kinds.map((kind) => (
        <TypeTile key={kind} kind={kind} size="sm" />
      ))}
      <StatusRing status="open" />
      <StatusRing status="partial" />
      <StatusRing status="answered" />
      <Kbd>↵</Kbd>
      <Kbd>esc</Kbd>
    </div>
  )
}

/**
 * Shows the things that move or report work, with fixed values. Nothing here is really downloading
 * or importing.
 */
function Moving() {
  const t = useText()
  // The bar's 62 fits the text under it: 38 / 61 is about 0.62. They are separate constants, so
  // change both together. The second bar gets `null` instead of a number, for work whose extent is
  // not known.
  return (
    <div className="flex flex-col gap-4">
      <div className="flex items-center gap-5">
        <div className="w-50">
          <Progress value={62} aria-label={t('下载', 'Download')} />
          <p className="mt-1 text-ink-3 text-tiny">{t('正在下载 38 / 61 MB', 'Downloading 38 / 61 MB')}</p>
        </div>
        <Progress value={null} aria-label={t('下载', 'Download')} className="w-24" />
        <span className="flex items-center gap-2 text-ink-3">
          <Spinner />
          {t('导入中…', 'Importing…')}
        </span>
      </div>
      <div className="flex items-center gap-3">
        <AssistantDisc className="size-11 shadow-disc" />
        <AssistantDisc state="working" className="shadow-disc" />
        <AssistantDisc state="waiting" className="shadow-disc" />
        <AssistantDisc open className="size-11 shadow-disc" />
        <AssistantDisc state="waiting" className="size-5.5" />
      </div>
    </div>
  )
}

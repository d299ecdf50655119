// The gallery's page of the design tokens: colours, fonts, sizes and shadows.

import { cn } from '../index.ts'
import { Section } from './Section.tsx'
import { useText } from './text.ts'

/**
 * Shows the design tokens as they look in use: swatches, type sizes, reading text, marks, corners
 * and shadows. The colours are plain token names, and each name is turned into a CSS variable for
 * its swatch and printed beside it, so adding a name here is enough to show it. Each inner array
 * becomes one block, keyed by its first name, so groups must not be empty or start alike. The type
 * samples work the same way from a table of class names.
 */
const colours = [
  ['paper', 'wash', 'hover', 'press', 'line', 'line-2', 'edge', 'ink-3', 'ink-2', 'ink'],
  ['primary', 'primary-line', 'primary-soft', 'new', 'danger', 'warn', 'ok'],
  ['type-epub', 'type-pdf', 'type-article', 'type-video'],
]

/**
 * Unlike the rest of the gallery, the type and reading samples show Chinese and English at the
 * same time, so that the two scripts can be compared. Only headings and captions follow the chosen
 * language.
 */
export function Values() {
  const t = useText()
  // The columns are caption, classes, Chinese sample and English sample. The caption is also the
  // React key and must be unique in each language. With as const each row is a tuple, so a row
  // that lacks a column fails the type check where it is taken apart below.
  const sizes = [
    [t('章名', 'Chapter'), 'font-serif font-semibold text-chapter', '荷塘月色', 'The Ponds'],
    [t('主题名', 'Topic'), 'font-serif font-semibold text-topic', '湖水为什么变绿', 'Why lakes turn green'],
    [t('作品名', 'Title'), 'font-serif font-medium text-title', '从雕版到活字', 'From woodblock to type'],
    [t('页名', 'Screen'), 'font-semibold text-title', '资料', 'Sources'],
    [t('界面', 'Interface'), 'text-ui', '放进主题、取消、保存', 'Add to topic, Cancel, Save'],
    [t('说明', 'Secondary'), 'text-small', '资料 · 网页文章 · 未归类', 'Source · Web article'],
    [t('最小', 'Smallest'), 'text-tiny', '第128页', 'Page 128'],
  ] as const
  // Swatches use an inline style, 'line-2' giving var(--line-2), because Tailwind finds only class
  // names written out in full in the source. A name without a variable would leave its swatch
  // transparent. The samples carry their own lang, since the document has a single language and
  // browsers may choose fonts and line breaks by it.
  return (
    <div className="grid gap-11 px-gutter py-6 min-[1000px]:grid-cols-[400px_1fr]">
      <Section title={t('颜色', 'Colours')}>
        {colours.map((group) => (
          <div key={group[0]} className="mb-2.5">
            {group.map((name) => (
              <div key={name} className="flex h-8.25 items-center gap-3 text-small">
                <span className="h-6 w-8 rounded-badge border border-ink/8" style={{ background: `var(--${name})` }} />
                <span className="w-24 font-semibold">{name}</span>
              </div>
            ))}
          </div>
        ))}
      </Section>
      <div className="flex flex-col gap-5">
        <Section title={t('字', 'Type')}>
          {sizes.map(([name, look, zh, en]) => (
            <div key={name} className="flex h-8.5 items-center">
              <span className="w-37.5 text-ink-3 text-tiny">{name}</span>
              <span lang="zh-CN" className={cn(look, 'mr-4')}>
                {zh}
              </span>
              <span lang="en" className={look}>
                {en}
              </span>
            </div>
          ))}
        </Section>
        <Section title={t('读', 'Reading')}>
          <div className="grid grid-cols-2 gap-8 text-ink-read">
            <p lang="zh-CN" className="font-read text-read">
              曲曲折折的荷塘上面，弥望的是田田的叶子。叶子出水很高，像亭亭的舞女的裙……层层的叶子中间，零星地点缀着些白花——有袅娜地开着的，有羞涩地打着朵儿的。“白天里一定要做的事”
            </p>
            <p lang="en" className="font-read text-read">
              A lake is the landscape’s most beautiful and expressive feature. It is earth’s eye; looking into which the
              beholder measures the depth of his own nature… “The fluviatile trees” — 1854.
            </p>
          </div>
        </Section>
        <Section title={t('三个记号', 'Three marks')}>
          <div className="flex items-center gap-8">
            <span className="border-accent border-l-3 pl-3">{t('你在这里', 'You are here')}</span>
            <span className="flex items-center gap-3 before:size-1.5 before:rounded-full before:bg-new">
              {t('有新内容', 'Something new')}
            </span>
            <span className="flex items-center gap-3 before:h-6 before:w-11 before:rounded-badge before:bg-accent-soft">
              {t('你选中了它', 'You selected this')}
            </span>
          </div>
        </Section>
        <Section title={t('圆角与影', 'Corners and shadows')}>
          <div className="flex gap-5.5 pb-12 text-small [&>*]:grid [&>*]:h-14 [&>*]:w-26 [&>*]:place-items-center">
            <span className="rounded-badge border border-line-2">4</span>
            <span className="rounded-control border border-line-2">6</span>
            <span className="rounded-menu shadow-menu">8</span>
            <span className="rounded-bar shadow-menu">10</span>
            <span className="rounded-dialog shadow-dialog">12</span>
          </div>
        </Section>
      </div>
    </div>
  )
}

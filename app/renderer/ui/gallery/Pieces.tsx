// Cards, attachments, a timeline, and the two fields with keys of their own.

import { FileText, Quote } from 'lucide-react'
import { useState } from 'react'
import {
  Attachment,
  AttachmentAction,
  AttachmentActions,
  AttachmentContent,
  AttachmentDescription,
  AttachmentMedia,
  AttachmentTitle,
  AttachmentTrigger,
  Button,
  Card,
  CardContent,
  CardDescription,
  CardHeader,
  CardTitle,
  RenameField,
  SearchField,
  Timeline,
  TimelineContent,
  TimelineDate,
  TimelineHeader,
  TimelineIndicator,
  TimelineItem,
  TimelineSeparator,
  TimelineTitle,
} from '../index.ts'
import { useText } from './text.ts'

/**
 * Holds three separate samples for a gallery page: cards with an attachment, a timeline, and the
 * two text fields. The first two are fixed markup whose wording comes from useText. The last one
 * keeps state, since its fields take their value from the caller and report changes back, and it
 * swaps a button for a field while a name is being edited.
 */
export function Cards() {
  const t = useText()
  return (
    <div className="flex flex-col gap-3">
      <Card>
        <CardHeader>
          <CardTitle>{t('内源释放', 'Internal loading')}</CardTitle>
          <CardDescription>{t('湖底的旧账', 'Old debts of the lake bed')}</CardDescription>
        </CardHeader>
        <CardContent>{t('浅湖一般要10到15年才稳定下来。', 'Shallow lakes take 10 to 15 years to settle.')}</CardContent>
      </Card>
      <Attachment>
        <AttachmentTrigger aria-label={t('打开', 'Open')} />
        <AttachmentMedia>
          <FileText />
        </AttachmentMedia>
        <AttachmentContent>
          <AttachmentTitle>{t('浅水湖泊的富营养化.pdf', 'eutrophication-of-shallow-lakes.pdf')}</AttachmentTitle>
          <AttachmentDescription>PDF · 38 MB</AttachmentDescription>
        </AttachmentContent>
        <AttachmentActions>
          <AttachmentAction aria-label={t('引用', 'Quote')}>
            <Quote />
          </AttachmentAction>
        </AttachmentActions>
      </Attachment>
    </div>
  )
}

export function Steps() {
  const t = useText()
  // Each entry is a year and an event. The year is also the React key, so no two entries may share
  // one.
  const steps = [
    ['1041', t('毕昇造泥活字', 'Bi Sheng makes clay type')],
    ['1298', t('王祯试木活字', 'Wang Zhen tries wooden type')],
    ['1488', t('华燧用铜活字', 'Hua Sui casts bronze type')],
  ]
  // Steps count from 1 while the array index counts from 0, hence index + 1. The value 2 therefore
  // points at 1298, with 1041 before it and 1488 after it.
  return (
    <Timeline value={2}>
      {steps.map(([year, name], index) => (
        <TimelineItem key={year} step={index + 1}>
          <TimelineHeader>
            <TimelineSeparator />
            <TimelineIndicator />
            <TimelineDate>{year}</TimelineDate>
            <TimelineTitle>{name}</TimelineTitle>
          </TimelineHeader>
          <TimelineContent>{t('见《梦溪笔谈》卷十八。', 'See book 18 of the Dream Pool Essays.')}</TimelineContent>
        </TimelineItem>
      ))}
    </Timeline>
  )
}

/**
 * The search text makes a full circle through query: SearchField reports a change, setQuery stores
 * it, and the next render hands it back.
 */
export function Writing() {
  const t = useText()
  const [query, setQuery] = useState('')
  // The translated text is only the starting value. React ignores it after the first render, so a
  // language switch changes the labels but not this name.
  const [name, setName] = useState(t('自然与水', 'Nature & water'))
  const [renaming, setRenaming] = useState(false)
  return (
    <div className="flex flex-col items-start gap-3">
      <SearchField
        label={t('搜索主题', 'Search topics')}
        clearLabel={t('清除', 'Clear')}
        value={query}
        onValueChange={setQuery}
      />
      {renaming ? (
        <RenameField
          label={t('分类名称', 'Folder name')}
          value={name}
          onDone={(next) => {
            // A null means the edit was dropped, so the old name stays. The field closes either
            // way: 'Water' is stored and then shown on the button, while null just brings the
            // button back.
            if (next) setName(next)
            setRenaming(false)
          }}
        />
      ) : (
        <Button variant="ghost" size="sm" onClick={() => setRenaming(true)}>
          {name}
        </Button>
      )}
    </div>
  )
}

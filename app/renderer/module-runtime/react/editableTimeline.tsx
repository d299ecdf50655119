// The kit's timeline as modules get it: every date, title and content that is a plain text can be edited in place.
import { type ComponentProps, createContext, type ReactNode, useContext, useId } from 'react'
import * as kit from '../../ui/Timeline.tsx'
import { EditableText } from './EditableText.tsx'

/**
 * Undefined means that no timeline or item lies above, and the text then stays plain.
 */
const TimelineId = createContext<string | undefined>(undefined)
const Step = createContext<number | undefined>(undefined)

/**
 * The wrappers come after the spread and so replace the kit's parts of the same name; its other
 * exports pass through unchanged.
 */
export const editableTimelineModule = { ...kit, Timeline, TimelineItem, TimelineDate, TimelineTitle, TimelineContent }

function Timeline(props: kit.TimelineProps) {
  // Saved texts hang on this id. A generated one may change when the module's layout does, while
  // an `id` prop keeps them attached.
  const generatedId = useId()
  return (
    <TimelineId value={props.id ?? generatedId}>
      <kit.Timeline {...props} />
    </TimelineId>
  )
}

function TimelineItem(props: ComponentProps<typeof kit.TimelineItem>) {
  return (
    <Step value={props.step}>
      <kit.TimelineItem {...props} />
    </Step>
  )
}

function TimelineDate({ children, style, ...props }: ComponentProps<typeof kit.TimelineDate>) {
  // Lets the date grow with its text; a height in the caller's own style still wins.
  return (
    <kit.TimelineDate style={{ height: 'auto', ...style }} {...props}>
      <TimelineFieldText field="date">{children}</TimelineFieldText>
    </kit.TimelineDate>
  )
}

function TimelineTitle({ children, ...props }: ComponentProps<typeof kit.TimelineTitle>) {
  return (
    <kit.TimelineTitle {...props}>
      <TimelineFieldText field="title">{children}</TimelineFieldText>
    </kit.TimelineTitle>
  )
}

function TimelineContent({ children, ...props }: ComponentProps<typeof kit.TimelineContent>) {
  return (
    <kit.TimelineContent {...props}>
      <TimelineFieldText field="content">{children}</TimelineFieldText>
    </kit.TimelineContent>
  )
}

function TimelineFieldText({ field, children }: { field: 'date' | 'title' | 'content'; children: ReactNode }) {
  const timelineId = useContext(TimelineId)
  const step = useContext(Step)
  // Markup, numbers and mixed children such as `Day {n}`, which arrive as an array, are shown as
  // they are.
  if (timelineId === undefined || step === undefined || typeof children !== 'string') return children
  // The title of step 2 in timeline "history" is stored as "timeline:history:2:title". Items with
  // the same step in one timeline would share their texts.
  return <EditableText id={`timeline:${timelineId}:${step}:${field}`}>{children}</EditableText>
}

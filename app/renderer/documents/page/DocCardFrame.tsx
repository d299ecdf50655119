// The column in which a pane shows a page or a source, with the outline at its left where there is one.

import { type ReactNode, type Ref, type RefObject, useImperativeHandle, useState } from 'react'
import { cn } from '../../ui/index.ts'
import { useElementWidth } from '../../widgets/useElementWidth.ts'
import { CollapsibleOutline, NarrowDocCardContext } from './DocOutline.tsx'
import {
  DOC_CARD_CLASS,
  DOC_COLUMN_CLASS,
  DOC_OUTLINE_ASIDE_CLASS,
  DOC_SCROLL_CLASS,
  DOC_WIDE_CLASS,
  docOutlineGridClass,
  INLINE_EDITOR_CLASS,
  NARROW_DOC_CARD_WIDTH,
} from './docCardClasses.ts'

export interface OutlineSwitch {
  open: boolean
  onToggle(): void
}

interface OutlineColumn {
  open: boolean
  content: ReactNode
}

export interface DocCardFrameProps {
  /** Makes the card an article of this name. */
  label?: string | undefined
  scrollRef?: Ref<HTMLElement | null> | undefined
  /** Called for a press or the focus anywhere inside the card. */
  onFocusIn?: (() => void) | undefined
  outline?: OutlineColumn | null | undefined
  /** Makes room for the notes of a review. */
  wide?: boolean | undefined
  children: ReactNode
}

/** Fills its pane and scrolls by itself. */
export function DocCardFrame({ label, scrollRef, onFocusIn, outline, wide, children }: DocCardFrameProps) {
  const [frame, setFrame] = useState<HTMLElement | null>(null)
  useImperativeHandle<HTMLElement | null, HTMLElement | null>(scrollRef, () => frame, [frame])
  const width = useElementWidth(frame)
  const isNarrow = width > 0 && width < NARROW_DOC_CARD_WIDTH
  return (
    <div ref={setFrame} onMouseDownCapture={onFocusIn} onFocusCapture={onFocusIn} className={DOC_SCROLL_CLASS}>
      <NarrowDocCardContext value={isNarrow}>
        <CardColumns label={label} wide={wide} outline={outline && { ...outline, open: outline.open && !isNarrow }}>
          {children}
        </CardColumns>
      </NarrowDocCardContext>
    </div>
  )
}

export interface DocCardLayoutProps {
  header: ReactNode
  /** The element around the card that scrolls; `DOC_SCROLL_CLASS` gives it its padding. */
  scrollRef: RefObject<HTMLElement | null>
  outline?: OutlineSwitch | null | undefined
  children: ReactNode
}

/** The card of a topic's main tab. */
export function DocCardLayout({ header, scrollRef, outline, children }: DocCardLayoutProps) {
  const [body, setBody] = useState<HTMLElement | null>(null)
  const content = outline && <CollapsibleOutline body={body} scrollRef={scrollRef} {...outline} />
  return (
    <CardColumns outline={outline && { open: outline.open, content }}>
      {header}
      <div ref={setBody} className={INLINE_EDITOR_CLASS}>
        {children}
      </div>
    </CardColumns>
  )
}

/** The card keeps its place in the tree whether or not there is an outline, so its editor is never rebuilt for it. */
function CardColumns({ label, outline, wide, children }: Omit<DocCardFrameProps, 'scrollRef' | 'onFocusIn'>) {
  const Card = label ? 'article' : 'div'
  return (
    <div className={cn(outline && docOutlineGridClass(outline.open))}>
      {outline && <aside className={DOC_OUTLINE_ASIDE_CLASS}>{outline.content}</aside>}
      <div className={cn(DOC_COLUMN_CLASS, wide && DOC_WIDE_CLASS)}>
        <Card aria-label={label} className={DOC_CARD_CLASS}>
          {children}
        </Card>
      </div>
    </div>
  )
}

// The measures that every card of a page or a source shares.

export const NARROW_DOC_CARD_WIDTH = 720

export const DOC_SCROLL_CLASS = 'h-full overflow-y-auto px-gutter pt-6 pb-27.5'
/** A new width shows at once: in an animation the text would flow anew at each step, and lose its place on the screen. */
export const DOC_COLUMN_CLASS = 'mx-auto w-full min-w-0 max-w-190'
export const DOC_WIDE_CLASS = 'max-w-250'
/** The 36 px at the sides give way in a narrow pane, where the text needs them more. */
export const DOC_CARD_CLASS = 'px-[clamp(0px,(100%_-_600px)/2,36px)] pt-7 pb-10'

export const DOC_OUTLINE_ASIDE_CLASS = 'sticky top-0 z-sticky -ml-4 self-start pt-7'

export function docOutlineGridClass(isOpen: boolean): string {
  return isOpen ? 'grid grid-cols-[148px_minmax(0,1fr)] gap-6' : 'grid grid-cols-[28px_minmax(0,1fr)] gap-3'
}

export const DOC_TITLE_CLASS = 'wrap-anywhere font-semibold font-serif text-topic'
export const DOC_META_ROW_CLASS =
  'mt-1 mb-5 flex flex-wrap items-center gap-1.5 border-line border-b pb-4 text-ink-3 text-small'
export const CHIP_CLASS = 'max-w-60'

/** An editor inside takes its natural height, and neither scrolls nor pads itself. */
export const INLINE_EDITOR_CLASS =
  '**:data-[slot=wiki-editor]:h-auto **:data-[slot=wiki-editor]:overflow-visible **:data-[slot=wiki-editor]:p-0'

/** The outline around the text of a shared page while it is being edited, and around the notes of its review. */
export const SHARED_EDITING_CLASS =
  'rounded-badge outline-dashed outline-1 outline-warn outline-offset-8 has-data-review-card:-mr-8 has-data-review-card:pr-8'

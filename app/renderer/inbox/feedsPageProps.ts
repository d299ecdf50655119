// What the window hands to the feeds' screens: which one to show, and the ways that lead out of it.

export interface FeedsPageProps {
  /** "manager" is the directory of suggested feeds. */
  view: 'list' | 'item' | 'manager'
  /** The item of the view "item". */
  itemId?: string | undefined
  /** Shows the item as a screen of its own. */
  onOpenItem: (itemId: string) => void
  onOpenManager: () => void
  /** Shows the list: of all feeds for null, of one feed for its id, and as it was before without an argument. */
  onOpenInbox: (feedId?: string | null) => void
  onOpenBook: (bookId: string) => void
  /** Puts the source in the place of this screen. */
  onOpenSavedBook: (bookId: string) => void
  onOpenPage: (rel: string) => Promise<void>
}

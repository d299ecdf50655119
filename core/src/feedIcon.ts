// What a feed's icon is when it is stored: a PNG of one size. Anything else that a site calls its icon is drawn anew
// first, since a drawing can be made so that it freezes the page that shows it.

/**
 * The width and height of an icon in pixels. The largest place for an icon is 22 wide, on a screen of up to three times
 * the density.
 */
export const ICON_SIDE = 64

/** The data URL of every such PNG begins like this, since its size stands in its first 24 bytes. */
export const ICON_START = 'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAEAAAABA'

export function isFeedIcon(dataUrl: string): boolean {
  return dataUrl.startsWith(ICON_START)
}

// The widths of the table's columns. Each column has a cell in the head (`TableHead`), in a source's row (`MaterialRow`)
// and in the grey rows that stand there while the library loads (`NoRows`).

export const columns = {
  select: 'w-7 shrink-0',
  tile: 'w-10 shrink-0',
  title: 'min-w-40 flex-1 pr-5',
  /** The column is narrower beside an open sidebar. */
  topic: 'w-60 min-w-0 pr-5 max-[760px]:hidden @max-4xl:w-[26%] @max-4xl:pr-2',
  added: 'w-19 shrink-0 text-right',
  /** A narrow table has only the menu here: a click on the title opens the source. */
  actions: 'w-24 shrink-0 @max-3xl:w-8 max-[760px]:hidden',
}

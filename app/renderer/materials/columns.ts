// The widths that the table's head and its rows share.

export const columns = {
  select: 'w-7 shrink-0',
  tile: 'w-10 shrink-0',
  title: 'min-w-40 flex-1 pr-5',
  /** Gives way beside an open sidebar. */
  topic: 'w-60 min-w-0 pr-5 max-[760px]:hidden',
  added: 'w-19 shrink-0 text-right',
  actions: 'w-24 shrink-0 max-[760px]:hidden',
}

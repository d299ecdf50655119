// How long notices stay. Those without a time of their own keep the kit's (`ui/Toaster.tsx`).

/** The time of a notice that only confirms what the user has just done. */
export const CONFIRMATION_MS = 1500

/** The time is long enough to read the notice, to decide, and to reach its button by key. */
export const ACTION_NOTICE_MS = 10_000

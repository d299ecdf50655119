/** What the process ends with when it wants to be started again. */
export const RELAUNCH_EXIT_CODE = 75

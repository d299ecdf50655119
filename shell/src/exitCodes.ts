/** The exit code by which the process asks its launcher to start it again. */
export const RELAUNCH_EXIT_CODE = 75

// Every event that the main process pushes to the interface, with its payload.

export interface Events {
  'update-progress': { downloaded: number; total: number }
}

export type EventName = keyof Events

// What the reader has in front of them, kept so that the assistant can be told.

import type { RouteEntry } from '../navigation/routes.ts'

let route: RouteEntry | null = null

export function setAppContextRoute(current: RouteEntry): void {
  route = current
}

export function appContextRoute(): RouteEntry | null {
  return route
}

// Returns the message of any thrown value.

export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}

export function errorMessageOr(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback
}

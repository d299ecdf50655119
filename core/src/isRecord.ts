// Tells an object with named fields from every other value, such as what a stranger's JSON holds.

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

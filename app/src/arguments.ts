// Checks arguments from the page before a handler gets them. A check returns the value in its proper type, or throws an
// error that names the wrong argument.

export type Check<T> = (value: unknown, name: string) => T

/** One check for every field of a record. */
export type Fields<T> = { readonly [Field in keyof T]-?: Check<T[Field]> }

export const text: Check<string> = (value, name) => (typeof value === 'string' ? value : refuse(name, 'a text'))

export const number: Check<number> = (value, name) => (typeof value === 'number' ? value : refuse(name, 'a number'))

export const flag: Check<boolean> = (value, name) =>
  typeof value === 'boolean' ? value : refuse(name, 'true or false')

export const bytes: Check<Uint8Array> = (value, name) =>
  value instanceof Uint8Array ? value : refuse(name, 'a byte array')

/** Accepts any value, also one that the handler checks itself. */
// biome-ignore lint/suspicious/noExplicitAny: takes the type that its place in a record declares
export const anything: Check<any> = (value) => value

/** A missing value and null mean the same: the bridge carries no "undefined". */
export function optional<T>(check: Check<T>): Check<T | undefined> {
  return (value, name) => (value === undefined || value === null ? undefined : check(value, name))
}

export function list<T>(check: Check<T>): Check<T[]> {
  return (value, name) =>
    Array.isArray(value) ? value.map((item, index) => check(item, `${name}[${index}]`)) : refuse(name, 'a list')
}

/** Fields that are not named are dropped. */
export function record<T>(fields: Fields<T>): Check<T> {
  const checks = Object.entries(fields) as Array<[string, Check<unknown>]>
  return (value, name) => {
    if (typeof value !== 'object' || value === null || Array.isArray(value)) return refuse(name, 'a record')
    const given = value as Record<string, unknown>
    return Object.fromEntries(checks.map(([field, check]) => [field, check(given[field], `${name}.${field}`)])) as T
  }
}

function refuse(name: string, expected: string): never {
  throw new Error(`BAD_ARGS: ${name} must be ${expected}`)
}

// The interface numbers its placeholders "$1", "$2"; the engine wants "?1", "?2".

// Quoted texts and comments match first, so that placeholders inside them are not changed.
const PLACEHOLDER = /'[^']*'?|"[^"]*"?|`[^`]*`?|--[^\n]*|\/\*[\s\S]*?(?:\*\/|$)|\$(?=[0-9])/g

export function rewritePlaceholders(sql: string): string {
  return sql.includes('$') ? sql.replace(PLACEHOLDER, (found) => (found === '$' ? '?' : found)) : sql
}

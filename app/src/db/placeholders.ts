// The interface numbers its placeholders "$1", "$2"; the engine wants "?1", "?2".

// Quoted texts and comments come first, so that a placeholder inside them is passed over with them.
const PLACEHOLDER = /'[^']*'?|"[^"]*"?|`[^`]*`?|--[^\n]*|\/\*[\s\S]*?(?:\*\/|$)|\$(?=[0-9])/g

export function rewritePlaceholders(sql: string): string {
  return sql.includes('$') ? sql.replace(PLACEHOLDER, (found) => (found === '$' ? '?' : found)) : sql
}

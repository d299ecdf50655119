// Tells which line breaks a text has, so that whatever is added to it gets the same ones.

/** Returns "\r\n" for a text that holds one, else "\n". */
export function lineBreakOf(text: string): '\r\n' | '\n' {
  return text.includes('\r\n') ? '\r\n' : '\n'
}

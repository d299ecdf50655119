// What is added to a file gets the line breaks that the file has.

/** "\r\n" for a text that holds one, else "\n". */
export function lineBreakOf(text: string): '\r\n' | '\n' {
  return text.includes('\r\n') ? '\r\n' : '\n'
}

const LEVELS = 12

/** Returns a small drawing that takes hours, since each of its levels shows the one below ten times. */
export function endlessSvg(): string {
  const levels = Array.from({ length: LEVELS }, (_, level) => {
    return `<g id="l${level + 1}">${`<use href="#l${level}"/>`.repeat(10)}</g>`
  })
  const shapes = `<defs><path id="l0" d="M0 0h9v9z"/>${levels.join('')}</defs><use href="#l${LEVELS}"/>`
  return `<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64">${shapes}</svg>`
}

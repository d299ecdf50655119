/** An icon of 1.3 KB that no browser finishes drawing: each of its levels shows the one below ten times. */
export function endlessSvg(): string {
  const levels = Array.from({ length: 12 }, (_, level) => {
    const below = `<use href="#l${level}"/>`.repeat(10)
    return `<g id="l${level + 1}">${below}</g>`
  })
  return `<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64"><defs><path id="l0" d="M0 0h9v9z"/>${levels.join('')}</defs><use href="#l12"/></svg>`
}

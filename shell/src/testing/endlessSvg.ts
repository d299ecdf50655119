// Small drawings that take hours, since each of their levels shows the one below several times.

const LEVELS = 12

/** Returns a drawing that freezes a browser. */
export function endlessSvg(): string {
  return svgOf(
    (level) => `<g id="l${level + 1}">${`<use href="#l${level}"/>`.repeat(10)}</g>`,
    `<use href="#l${LEVELS}"/>`,
  )
}

/** Returns a drawing that takes hours also where the number of elements is limited. */
export function endlessPattern(): string {
  const filled = (level: number) => `<path d="M0 0h64v64H0z" fill="url(#l${level})"/>`
  const patternOf = (level: number) => {
    const size = `width="${level + 3}" height="${level + 3}" patternUnits="userSpaceOnUse"`
    return `<pattern id="l${level + 1}" ${size} patternTransform="rotate(${7 * level})">${filled(level).repeat(9)}</pattern>`
  }
  return svgOf(patternOf, filled(LEVELS))
}

function svgOf(levelOf: (level: number) => string, shown: string): string {
  const levels = Array.from({ length: LEVELS }, (_, level) => levelOf(level)).join('')
  const size = 'width="64" height="64"'
  return `<svg xmlns="http://www.w3.org/2000/svg" ${size}><defs><path id="l0" d="M0 0h9v9z"/>${levels}</defs>${shown}</svg>`
}

// The translucent surfaces that float over a page.

import type { GlassStyles } from '../types.ts'

const glass = {
  bg: 'rgba(255,255,255,0.34)',
  stroke: 'rgba(255,255,255,0.62)',
  shadow: 'rgba(31,24,12,0.18)',
  text: 'rgba(42,39,35,0.85)',
}

/**
 * Both glass styles below spread this in, so they differ only in their blur and saturation.
 */
const surface = {
  background: glass.bg,
  border: `1px solid ${glass.stroke}`,
  boxShadow: `0 0 0 1px rgb(10 10 10/.05), 0 4px 16px ${glass.shadow}`,
  color: glass.text,
}

/**
 * `resizeOverlay` takes nothing from `glass` or `surface`: a new tint there must be repeated here
 * by hand.
 */
const styles: GlassStyles = {
  glassIconStyle: { ...surface, backdropFilter: 'blur(20px) saturate(1.6)' },
  glassBarStyle: { ...surface, backdropFilter: 'blur(26px) saturate(1.7)' },
  resizeOverlay: {
    backdrop: 'blur(18px) saturate(1.08)',
    bg: 'rgba(220,222,228,0.38)',
    pillColor: 'rgba(30,30,40,0.68)',
    pillBg: 'rgba(255,255,255,0.52)',
    pillBorder: 'rgba(200,200,210,0.45)',
  },
}

export function readerGlassStyles(): GlassStyles {
  // Every call returns the same object, so a caller that changed it would change it for all.
  return styles
}

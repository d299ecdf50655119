// The colour of a book that has no cover: always the same for the same title.

const COVER_COLORS = ['#1a1a2e', '#16213e', '#1a472a', '#2d1b69', '#4a1942', '#2c3e50', '#1b2a4a', '#3d2314'] as const

export function coverColorForTitle(title: string): string {
  let hash = 0
  for (let index = 0; index < title.length; index++) hash = (Math.imul(hash, 31) + title.charCodeAt(index)) | 0
  return COVER_COLORS[Math.abs(hash) % COVER_COLORS.length] as string
}

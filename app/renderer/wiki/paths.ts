// Reads from the path of a page what it says about the page.

import { OUTPUTS_DIR } from '@quillmere/core/wiki/folders.ts'

export function isOutputDocRel(rel: string): boolean {
  const [folder, name, ...below] = rel.split('/')
  return folder === OUTPUTS_DIR && below.length === 0 && /\.md$/i.test(name ?? '')
}

export function titleOfRel(rel: string): string {
  return rel.slice(rel.lastIndexOf('/') + 1).replace(/\.md$/i, '')
}

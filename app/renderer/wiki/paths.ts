// What the path of a page says about it.

/** Holds the summaries that the reader writes, directly and not in folders below. */
export const OUTPUTS_DIR = '输出'

export function isOutputDocRel(rel: string): boolean {
  const [folder, name, ...below] = rel.split('/')
  return folder === OUTPUTS_DIR && below.length === 0 && /\.md$/i.test(name ?? '')
}

export function titleOfRel(rel: string): string {
  return rel.slice(rel.lastIndexOf('/') + 1).replace(/\.md$/i, '')
}

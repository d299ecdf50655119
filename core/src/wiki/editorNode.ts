// The page editor's document as plain data: a tree of typed nodes.

export interface EditorNode {
  type: string
  attrs?: Record<string, unknown>
  content?: EditorNode[]
  marks?: Array<{ type: string; attrs?: Record<string, unknown> }>
  text?: string
}

const LIST_NODE_TYPES = new Set(['bulletList', 'orderedList', 'taskList', 'listItem', 'taskItem'])

export function isListNodeType(type: string): boolean {
  return LIST_NODE_TYPES.has(type)
}

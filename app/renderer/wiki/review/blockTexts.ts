// The texts by which the blocks of an editor's document are compared, written out once for each block.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { canonicalNodeJson } from './blockChanges.ts'
import type { PageBlock } from './pageBlocks.ts'

const comparedBlocks = new WeakMap<EditorNode, PageBlock>()
const statelessNodes = new WeakMap<EditorNode, EditorNode>()

/**
 * Returns the text by which the user's edits are recognised. It leaves out the state of modules: a module sets that by
 * itself, and would otherwise accept the assistant's change of the module.
 */
export function textOf(block: EditorNode): string {
  const stateless = statelessNodes.get(block) ?? withoutModuleState(block)
  statelessNodes.set(block, stateless)
  return comparedBlock(stateless).text
}

/** Returns the same node when it holds no module. */
function withoutModuleState(node: EditorNode): EditorNode {
  if (node.type === 'interactiveModule') return { ...node, attrs: { ...node.attrs, state: {} } }
  const content = node.content?.map(withoutModuleState)
  return content?.some((child, index) => child !== node.content?.[index]) ? { ...node, content } : node
}

/** Typing leaves every other block the same object as before, so only the edited one is written out again. */
export function comparedBlock(node: EditorNode): PageBlock {
  let block = comparedBlocks.get(node)
  if (!block) {
    block = { kind: 'node', text: canonicalNodeJson(node), before: '' }
    comparedBlocks.set(node, block)
  }
  return block
}

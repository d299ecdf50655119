// The one list of nodes and marks that gives the editor its schema, and markdown its reading and writing.

import { type Extensions, getSchema } from '@tiptap/core'
import { TableCell, TableHeader, TableRow } from '@tiptap/extension-table'
import type { Schema } from '@tiptap/pm/model'
import { MathBlock, MathInline, WikiImage, WikiLink, WikiRawInline } from './nodes/atoms.ts'
import { InteractiveModule, WikiContainer, WikiRawBlock } from './nodes/blocks.ts'
import { WikiListItem, WikiTaskItem, WikiTaskList } from './nodes/lists.ts'
import { KeepSoftBreaks } from './nodes/softBreaks.ts'
import { WikiStarterSet } from './nodes/starterSet.ts'
import { WikiTable } from './nodes/table.ts'

export const WIKI_EDITOR_EXTENSIONS: Extensions = [
  WikiStarterSet,
  WikiListItem,
  WikiTaskList,
  WikiTaskItem,
  WikiTable,
  TableRow,
  TableHeader,
  TableCell,
  WikiImage,
  WikiRawBlock,
  WikiRawInline,
  WikiContainer,
  MathBlock,
  MathInline,
  WikiLink,
  InteractiveModule,
  KeepSoftBreaks,
]

let schema: Schema | undefined

/**
 * Returns the editor's schema. Every editor builds one of its own from the same list, so nodes of two editors compare
 * equal only as JSON.
 */
export function wikiEditorSchema(): Schema {
  schema ??= getSchema(WIKI_EDITOR_EXTENSIONS)
  return schema
}

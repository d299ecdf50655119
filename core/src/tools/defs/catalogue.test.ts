import { expect, test } from 'vitest'
import { toolDefs } from './catalogue.ts'
import type { Schema } from './definition.ts'
import { MCP_TOOLS } from './toolNames.ts'

/** Lists what does not fit the schema: the runtime would refuse the call, or the tool would ignore the argument. */
function misfits(value: unknown, schema: Schema | undefined, at: string): string[] {
  const type = Array.isArray(value) ? 'array' : typeof value
  if (schema?.type.replace('integer', 'number') !== type) return [at]
  if (Array.isArray(value)) return value.flatMap((item) => misfits(item, schema.items, at))
  if (type !== 'object') return schema.enum?.includes(value as string) === false ? [at] : []
  const members = value as Record<string, unknown>
  const names = new Set([...Object.keys(members), ...(schema.required ?? [])])
  return [...names].flatMap((name) => misfits(members[name], schema.properties?.[name], `${at} ${name}`))
}

test.each(['zh', 'en'])('all tools are offered, and every example call fits the schema of its tool (%s)', (lang) => {
  expect(toolDefs(lang).map(({ name }) => name)).toEqual(MCP_TOOLS)
  for (const { description, inputSchema } of toolDefs(lang)) {
    const examples = description.match(/(?<=`)\{.*\}(?=`$)/gm) ?? []
    expect(examples).not.toEqual([])
    expect(examples.flatMap((example) => misfits(JSON.parse(example), inputSchema, example))).toEqual([])
  }
})

test.each([
  ['browse_topics', 'read', ['主题', 'Topic', 'Source', 'Summary', 'Concept', 'Entity', 'Excerpt']],
  ['edit_page', 'edit', ['总结', 'Summary', 'Concept', 'Entity', 'Briefing']],
])('%s accepts the kinds that appear in results', (name, action, kinds) => {
  const schema = toolDefs('en').find((tool) => tool.name === name)?.inputSchema
  expect(kinds.flatMap((kind) => misfits({ action, kind }, schema, kind))).toEqual([])
})

/*
 * Checks that the tool catalogue agrees with itself and with the action lists of the tools.
 * Example calls are cut out of the description texts, parsed as JSON and compared with the input
 * schema by a recursive checker that returns the paths of whatever does not fit, so an empty list
 * means success. The same examples then go through the unused-argument rule for their action.
 */
import { expect, test } from 'vitest'
import { unusedArgs } from '../args.ts'
import { BROWSE_ACTIONS } from '../browseTopics/browseTopics.ts'
import { CHECK_ACTIONS } from '../checkFeeds/checkFeeds.ts'
import { PAGE_ACTIONS } from '../editPage/editPage.ts'
import { FEED_ACTIONS } from '../manageFeeds/manageFeeds.ts'
import { TOPIC_ACTIONS } from '../manageTopics/manageTopics.ts'
import { argsOf, toolDefs } from './catalogue.ts'
import type { Schema } from './definition.ts'
import { MCP_TOOLS, type ToolName } from './toolNames.ts'

/** Lists what does not fit the schema: the runtime would refuse the call, or the tool would ignore the argument. */
function misfits(value: unknown, schema: Schema | undefined, at: string): string[] {
  const type = Array.isArray(value) ? 'array' : typeof value
  // A missing argument has the type "undefined", which equals no schema type, and an unknown
  // argument has no schema, so both are reported here. JSON numbers have one `typeof`, hence
  // "integer" is compared as "number"; 1.5 would pass for an integer.
  if (schema?.type.replace('integer', 'number') !== type) return [at]
  if (Array.isArray(value)) return value.flatMap((item) => misfits(item, schema.items, at))
  if (type !== 'object') return schema.enum?.includes(value as string) === false ? [at] : []
  const members = value as Record<string, unknown>
  // Required names join the present ones, so that `{"item":"x"}` is also checked for `action` and
  // reported without it.
  const names = new Set([...Object.keys(members), ...(schema.required ?? [])])
  return [...names].flatMap((name) => misfits(members[name], schema.properties?.[name], `${at} ${name}`))
}

/** Lists the arguments that the call's action does not use. */
function unusedIn(tool: ToolName, call: Record<string, unknown>): string[] {
  return unusedArgs(call, argsOf(tool, String(call.action)))
}

test.each(['zh', 'en'])('all tools are offered, and every example call fits the schema of its tool (%s)', (lang) => {
  expect(toolDefs(lang).map(({ name }) => name)).toEqual(MCP_TOOLS)
  for (const { name, description, inputSchema } of toolDefs(lang)) {
    // An example counts only if its closing backtick ends the line.
    const examples = description.match(/(?<=`)\{.*\}(?=`$)/gm) ?? []
    // Without this, a description with no recognised example would pass the two checks below.
    expect(examples).not.toEqual([])
    expect(examples.flatMap((example) => misfits(JSON.parse(example), inputSchema, example))).toEqual([])
    expect(examples.flatMap((example) => unusedIn(name, JSON.parse(example)))).toEqual([])
  }
})

test.each([
  ['browse_topics', 'read', ['主题', 'Topic', 'Source', 'Summary', 'Concept', 'Entity', 'Excerpt']],
  ['edit_page', 'edit', ['总结', 'Summary', 'Concept', 'Entity', 'Briefing']],
])('%s accepts the kinds that appear in results', (name, action, kinds) => {
  const schema = toolDefs('en').find((tool) => tool.name === name)?.inputSchema
  expect(kinds.flatMap((kind) => misfits({ action, kind }, schema, kind))).toEqual([])
})

test('each tool offers the model exactly the actions that it can run', () => {
  const offered = toolDefs().flatMap(({ name, inputSchema }) => {
    const actions = inputSchema.properties?.action?.enum
    // A tool without an `action` argument drops out of the comparison.
    return actions ? [[name, actions]] : []
  })
  const names = (actions: ReadonlyArray<{ action: string }>) => actions.map(({ action }) => action)
  expect(Object.fromEntries(offered)).toEqual({
    check_feeds: names(CHECK_ACTIONS),
    manage_feeds: names(FEED_ACTIONS),
    browse_topics: names(BROWSE_ACTIONS),
    manage_topics: TOPIC_ACTIONS,
    edit_page: names(PAGE_ACTIONS),
  })
})

/*
 * Runs module sources through the check and compares the issues as short strings of kind, place
 * and detail. Most rows append a default export, so that only the fault under test is reported.
 * The last test goes through `checkModuleCode`, which turns the same issues into one error text
 * for the model.
 */
import { expect, test } from 'vitest'
import { MODULE_SOURCE_LIMIT } from '../../wikiModuleSpec.ts'
import { checkModuleCode, checkModuleSource } from './moduleCheck.ts'
import { SHOWN_SOURCES } from './testing/shownSources.ts'

/**
 * Starts with a line break, so it shifts no line or column of the code before it.
 */
const SHOWN = '\nexport default <p />'

/**
 * Leaves out the place if an issue has none, and trims the blank that an empty detail would leave,
 * as in `dynamic-import 3:1`.
 */
async function issuesOf(source: string, format: 'react' | 'html' = 'react'): Promise<string[]> {
  const issues = await checkModuleSource(format, source)
  return issues.map(({ kind, line, column, detail }) => `${kind}${line ? ` ${line}:${column}` : ''} ${detail}`.trim())
}

test.each(Object.entries(SHOWN_SOURCES))('a module passes the check: %s', async (_name, source) => {
  expect(await issuesOf(source)).toEqual([])
})

test.each([
  ['import "fs"\nconst a = <p', ['syntax 2:13 Unexpectedly reached the end of input.']],
  [`import d3, * as all from "d3"${SHOWN}`, ['import-not-allowed 1:26 d3']],
  [`import { type A, b as c } from "./a"${SHOWN}`, ['relative-import 1:32 ./a']],
  [`import type from "../a"${SHOWN}`, ['relative-import 1:18 ../a']],
  [`\r\n  import("react")\nimport(name)${SHOWN}`, ['dynamic-import 2:3 react', 'dynamic-import 3:1']],
  [`require("node:fs")\nimport "//host/a"${SHOWN}`, ['remote-import 1:9 node:fs', 'remote-import 2:8 //host/a']],
  [`import "./a.CSS?raw"\nimport "."${SHOWN}`, ['css-import 1:8 ./a.CSS?raw', 'import-not-allowed 2:8 .']],
  [`const here = () => import.meta.url${SHOWN}`, ['syntax 1:20 import.meta is not available']],
  [`async function a() {}\nif (a) { await a() }${SHOWN}`, ['syntax 2:10 await is only valid inside an async function']],
  ['export * from "d3"', ['import-not-allowed 1:15 d3']],
  ['export * as Icons from "lucide-react"', ['no-export']],
  ['export { A, B } from "/a"', ['relative-import 1:22 /a', 'no-export A, B']],
  ['export async function A() {}\nexport const B: () => null = () => null', ['no-export A, B']],
  ['export const Wrapped = memo(() => null)\nexport function lower() {}', ['no-export']],
  ['type Row = 1\nexport { type Row }', ['no-export']],
  ['', ['no-export']],
])('%j has the issues %j', async (source, issues) => {
  // The order counts too: imports come as they stand in the source, and `no-export` is last.
  expect(await issuesOf(source)).toEqual(issues)
})

test('the size is counted in UTF-8, and too deep nesting is a syntax error without a place', async () => {
  // The two slashes take 2 bytes and the Han character 3, hence the 5. The text has two UTF-16
  // units fewer than bytes, so a check by `length` would let one byte too many pass.
  const padded = (bytes: number) => `//字${'x'.repeat(bytes - 5 - SHOWN.length)}${SHOWN}`
  expect(await issuesOf(padded(MODULE_SOURCE_LIMIT))).toEqual([])
  expect(await issuesOf(padded(MODULE_SOURCE_LIMIT + 1))).toEqual([`too-large ${MODULE_SOURCE_LIMIT + 1}`])
  expect(await issuesOf('['.repeat(100_000))).toEqual(['syntax Maximum call stack size exceeded'])
})

test('for an HTML source, the first problem is reported with its place', async () => {
  // The column is that of the attribute, not of its tag. The script after it goes unreported, as
  // an HTML source yields one problem at most.
  expect(await issuesOf('<p>\n <b onclick="a()"><script src="a">', 'html')).toEqual([
    'inline-handler 2:5 <b onclick="a()">',
  ])
})

test('the error lists ten issues and counts the rest', async () => {
  // Eleven imports and the missing export make twelve issues, so two remain after the ten that are
  // listed. The label brings its own leading blank.
  await expect(checkModuleCode('react', 'import "./a"\n'.repeat(11), ' "Chart"', 'en')).rejects.toThrow(
    /^Module "Chart" failed the compile check and was not written:\n(- line \d+, column 8: cannot import a relative path .*\n){10}- 2 more\nFix it/,
  )
})

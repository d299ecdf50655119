import { expect, test } from 'vitest'
import { MODULE_SOURCE_LIMIT, type ModuleExports } from '../../wikiModuleSpec.ts'
import { checkModuleCode, checkModuleSource } from './moduleCheck.ts'
import { SHOWN_SOURCES } from './testing/shownSources.ts'

const SHOWN = '\nexport default <p />'

const EXPORTS: ModuleExports = {
  react: { default: false, Component: true, useState: true, Fragment: false, memo: true },
  'lucide-react': { House: false, createLucideIcon: true },
  clsx: { default: true, clsx: true },
  '@/components/ui/editable-text': { EditableText: true },
  '@/components/ui/badge': { Badge: true, badgeVariants: true },
}

async function issuesOf(source: string, format: 'react' | 'html' = 'react'): Promise<string[]> {
  const issues = await checkModuleSource(format, source, async () => EXPORTS)
  return issues.map(({ kind, line, column, detail, name }) =>
    [kind, line && `${line}:${column}`, detail, name].filter(Boolean).join(' '),
  )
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
  ['export * from "lucide-react"', ['no-export']],
  ['export { House } from "lucide-react"', ['no-export']],
  ['import { House } from "lucide-react"\nexport { House }', ['no-export']],
  ['export { A, B } from "/a"', ['relative-import 1:22 /a', 'no-export A, B']],
  ['export async function A() {}\nexport const B: () => null = () => null', ['no-export A, B']],
  ['export const Wrapped = memo(() => null)\nexport function lower() {}', ['no-export']],
  ['type Row = 1\nexport { type Row }', ['no-export']],
  ['export default { title: "Quiz" }', ['no-export']],
  ['', ['no-export']],
])('%j has the issues %j', async (source, issues) => {
  expect(await issuesOf(source)).toEqual(issues)
})

const EDITABLE = '@/components/ui/editable-text'

test.each([
  [
    'import { House, Yurt as Home } from "lucide-react"\nexport default <><House /><Home /></>',
    ['1:25 lucide-react Yurt'],
  ],
  ['import { useModuleState } from "react"\nuseModuleState()', ['1:10 react useModuleState']],
  [`import EditableText from "${EDITABLE}"\nexport default <EditableText id="a" />`, [`1:8 ${EDITABLE} default`]],
  [`import { default as Text } from "${EDITABLE}"\nexport { Text as default }`, [`1:21 ${EDITABLE} default`]],
  [
    'import * as Icons from "lucide-react"\nexport default <Icons.Yurt><Icons.House /></Icons.Yurt>',
    ['2:23 lucide-react Yurt'],
  ],
  ['import React from "react"\nReact.useState(React.useYurt)', ['2:22 react useYurt']],
  ['export { House, Yurt as default } from "lucide-react"', ['1:17 lucide-react Yurt']],
])('%j uses names that its frame does not have: %j', async (source, missing) => {
  const issues = await issuesOf(source + SHOWN)
  expect(issues.filter((issue) => issue.startsWith('no-such-export'))).toEqual(
    missing.map((at) => `no-such-export ${at}`),
  )
})

test.each([
  'import React, { type FC, ReactNode } from "react"\nconst A = (props: { a: ReactNode; b: React.FC }) => props.a',
  'import { FC, useState } from "react"\nuseState()',
  'import type { LucideIcon } from "lucide-react"\nexport type { LucideProps } from "lucide-react"',
  'import * as Icons from "lucide-react"\nconst A = Icons.Yurt ?? Icons.House, b = (Icons: any) => Icons.Yurt, c = Icons["Yurt"]',
  'import clsx, { clsx as join } from "clsx"\nimport clsx from "clsx"\nclsx.length',
  `var a, a; function b() {} function b() {}
const c = (d: number, c = 1) => { for (const d of []) { const d = c } try {} catch (e) { { const e = d } } }
const f = (a: 1) => (b: 1) => { const a = b }; try {} catch (e) { var e }
enum Size { One } interface Size {} class Row { a = class Row {} } function e() { const a = 1, b = function a() {} }`,
])('%j uses only existing names, and declares none twice', async (source) => {
  expect(await issuesOf(source + SHOWN)).toEqual([])
})

test.each([
  ['import { Badge } from "@/components/ui/badge"\nfunction Badge() {}', '2:10', 'Badge'],
  ['import { House } from "lucide-react"\nimport { clsx as House } from "clsx"', '2:18', 'House'],
  ['const a = 1\nconst { b: [a] } = {}', '2:13', 'a'],
  ['class A {}\nvar A', '2:5', 'A'],
  ['const a = () => {\n  let b\n  const b = 1\n}', '3:9', 'b'],
  ['function a(b: 1) {\n  const b = 1\n}', '2:9', 'b'],
  ['const a = ({ b }) => {\n  let b\n}', '2:7', 'b'],
  ['class A { b(c) {\n  const c = 1\n} }', '2:9', 'c'],
  ['try {} catch (e) {\n  const e = 1\n}', '2:9', 'e'],
])('%j declares a name twice', async (source, place, name) => {
  expect(await issuesOf(source + SHOWN)).toEqual([`syntax ${place} Identifier '${name}' has already been declared`])
})

test.each([
  ['import { House } from "lucide-react"\nexport const a = <House><Moon /></House>', '2:26', 'Moon'],
  ['const [a] = useState(() => new Image())', '1:13', 'useState'],
  ['import type React from "react"\nconst a = React.useId(), b = React', '2:11', 'React'],
])('%j forgets an import', async (source, place, name) => {
  expect(await issuesOf(source + SHOWN)).toEqual([`syntax ${place} ${name} is not defined`])
})

test('the size is counted in UTF-8, and too deep nesting is a syntax error without a place', async () => {
  const padded = (bytes: number) => `//字${'x'.repeat(bytes - 5 - SHOWN.length)}${SHOWN}`
  expect(await issuesOf(padded(MODULE_SOURCE_LIMIT))).toEqual([])
  expect(await issuesOf(padded(MODULE_SOURCE_LIMIT + 1))).toEqual([`too-large ${MODULE_SOURCE_LIMIT + 1}`])
  expect(await issuesOf('['.repeat(100_000))).toEqual(['syntax Maximum call stack size exceeded'])
})

test('for an HTML source, the first problem is reported with its place', async () => {
  expect(await issuesOf('<p>\n <b onclick="a()"><script src="a">', 'html')).toEqual([
    'inline-handler 2:5 <b onclick="a()">',
  ])
})

test('the error lists ten issues and counts the rest', async () => {
  await expect(
    checkModuleCode('react', 'import "./a"\n'.repeat(11), ' "Chart"', 'en', async () => EXPORTS),
  ).rejects.toThrow(
    /^Module "Chart" failed the compile check and was not written:\n(- line \d+, column 8: cannot import a relative path .*\n){10}- 2 more\nFix it/,
  )
})

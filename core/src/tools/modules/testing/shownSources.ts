// React sources that the check must accept and that a module's frame must draw. Each shows the word "shown".

export const SHOWN_SOURCES: Readonly<Record<string, string>> = {
  'default element': 'export default <p>shown</p>',
  'Pattern among others': 'export function Other() {}\nexport function Pattern() { return <p>shown</p> }',
  'one arrow function': 'export const helper = () => 1\nexport const Only = props => <p>shown</p>',
  'a typed constant': 'import type { FC } from "./types"\nexport const Only: FC<{ a?: 1 }> = () => <p>shown</p>',
  'a class': 'import { Component } from "react"\nexport class Only extends Component { render() { return "shown" } }',
  'a list with a type': 'type Row = 1\nconst only = () => <p>shown</p>\nexport { type Row, only as Only }',
  'default in a list': 'const a = () => <p>shown</p>\nexport { a as default }',
  'types beside it': `export type Row = typeof import("./row")
export interface Cell {}
export type { Column } from "./column"
export declare function Elsewhere(): void
export function Only(): string
export function Only() { return "shown" }`,
  'await in functions': `const a = async () => await 1, b = async x => await x, c = { await: 1, async d() { await 1 } }
const f = c.await
async function g() { for await (const x of []) await x }
class H { async i() { await 1 }; j = async () => { await 1 } }
const e = async <T,>(x: T): Promise<T> => await x
export default <p>shown await</p>`,
  'words that look like imports': `const loader = { require: (_: string) => 1, import: (_: string) => 1 }
loader.require("fs"), loader.import("fs") // import "fs"
export default () => <p title='import "fs"'>shown, import("fs")</p>`,
}

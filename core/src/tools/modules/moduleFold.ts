// The model never sees a module's source inside a page's text, nor the data of a picture. Folding replaces each module
// by a placeholder line, and each picture's data by a short address. Unfolding the model's text puts them back, also at
// a new place if the model has moved a placeholder.

import type { UiLanguage } from '../../language.ts'
import { findModuleFences, leadingSpaces, MODULE_FENCE_LANG, parseIndentedModuleFence } from '../../wikiModuleFence.ts'
import { asString } from '../args.ts'
import { joinNames, pick, toolError } from '../toolError.ts'
import { type FoldedPictures, foldPictures, PICTURE_PLACEHOLDER_RE, unfoldPictures } from './pictureFold.ts'

export interface FoldedModule {
  /** The module's fence from the body, with its indentation and without the line break after it. */
  raw: string
  title: string
  format: string
}

/** The modules by id: m1, m2, … in the order of the page. */
export type FoldedModules = ReadonlyMap<string, FoldedModule>

export interface FoldedBody {
  text: string
  modules: FoldedModules
  pictures: FoldedPictures
}

/** Group 1: the id. Only this counts, since the model may shorten or change the rest. */
export const PLACEHOLDER_RE = /\[quillmere-module (m\d+)(?!\d)[^\]\n]*\]/g

/** Matches the placeholders of modules and pictures. */
export const ANY_PLACEHOLDER_RE = new RegExp(`${PLACEHOLDER_RE.source}|${PICTURE_PLACEHOLDER_RE.source}`, 'g')

export function collapseModules(body: string): FoldedBody {
  const modules = new Map<string, FoldedModule>()
  const pictures = new Map<string, string>()
  let text = ''
  let copiedTo = 0
  for (const { start, end, raw } of findModuleFences(body)) {
    const id = `m${modules.size + 1}`
    const attrs = parseIndentedModuleFence(raw)?.attrs
    const module = { raw, title: asString(attrs?.title), format: asFormat(attrs?.format) }
    modules.set(id, module)
    text += foldPictures(body.slice(copiedTo, start + leadingSpaces(raw)), pictures) + placeholderText(id, module)
    copiedTo = end
  }
  return { text: text + foldPictures(body.slice(copiedTo), pictures), modules, pictures }
}

const asFormat = (format: unknown): string => (typeof format === 'string' ? format : 'unknown')

function placeholderText(id: string, { title, format }: FoldedModule): string {
  const inOneLine = (text: string) => text.replace(/[\]\r\n]/g, ' ').trim()
  return `[${MODULE_FENCE_LANG} ${id}: ${inOneLine(title)} (${inOneLine(format)}, code omitted)]`
}

/** A module without a placeholder is missing in the result. Callers check this with `placeholderIds`. */
export function expandModules(
  text: string,
  { modules, pictures }: Pick<FoldedBody, 'modules' | 'pictures'>,
  lang: UiLanguage = 'zh',
): string {
  const met = new Set<string>()
  const unfolded = text.replace(PLACEHOLDER_RE, (match, id: string, at: number) => {
    const module = modules.get(id)
    if (!module) {
      throw toolError(lang, {
        zh: `正文里的占位「${match}」指向不存在的模块 ${id}。占位只能原样搬用这一页读出来的那几行；新建模块要写完整的 quillmere-module 代码块，不要自己编占位。`,
        en: `The placeholder "${match}" points to a module ${id} that does not exist. Placeholders can only be the lines read from this page, copied verbatim; to add a new module write a complete quillmere-module code block, do not make up placeholders.`,
      })
    }
    if (met.has(id)) {
      throw toolError(lang, {
        zh: `模块占位 ${id}（${module.title}）在正文里出现了不止一次。一个模块只能放一处，删掉多余的那一行再试。`,
        en: `The module placeholder ${id} (${module.title}) appears more than once. A module can only be in one place; remove the extra line and try again.`,
      })
    }
    met.add(id)
    const before = text.slice(text.lastIndexOf('\n', at) + 1, at)
    const [after = ''] = text.slice(at + match.length).split('\n', 1)
    if (/[^ ]/.test(before) || after.trim() !== '') {
      throw toolError(lang, {
        zh: `模块占位 ${id}（${module.title}）要单独占一行，前后不能接别的文字。把它放回自己的一行再试。`,
        en: `The module placeholder ${id} (${module.title}) must sit on a line of its own with no other text. Put it back on its own line and try again.`,
      })
    }
    return reindent(module.raw, before).slice(before.length)
  })
  return unfoldPictures(unfolded, pictures, lang)
}

/** Gives a fence another indentation. Lines inside keep their relative indentation, and empty lines stay empty. */
export function reindent(raw: string, indent: string): string {
  const old = leadingSpaces(raw)
  if (old === indent.length) return raw
  return raw
    .split('\n')
    .map((line) => line.slice(Math.min(old, leadingSpaces(line))))
    .map((line) => (line === '' || line === '\r' ? line : indent + line))
    .join('\n')
}

/** Returns the ids in their order in the text, including repeated ones. */
export function placeholderIds(text: string): string[] {
  return [...text.matchAll(PLACEHOLDER_RE)].map(([, id = '']) => id)
}

/** Returns "m3" for "3", "M3" and "m03", and an empty text for anything but an id. */
export function moduleId(raw: string): string {
  const digits = /^m?(\d+)$/i.exec(raw.trim())?.[1]
  return digits === undefined ? '' : `m${Number(digits)}`
}

/** Returns a sentence for the error about a module that does not exist. */
export function moduleListText(modules: FoldedModules, lang: UiLanguage = 'zh'): string {
  if (modules.size === 0) return pick(lang, { zh: '这一页没有自定义模块。', en: 'This page has no custom modules.' })
  const items = [...modules].map(([id, { title }]) =>
    title ? pick(lang, { zh: `${id}「${title}」`, en: `${id} "${title}"` }) : id,
  )
  const list = joinNames(lang, items)
  return pick(lang, { zh: `这一页的模块：${list}。`, en: `Modules on this page: ${list}.` })
}

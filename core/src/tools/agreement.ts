// A call may name things together with the place that they are in: articles and their feed, feeds and their category,
// sources and their topic. The call then means only the things, and they must be in that place. Every call that changes
// something is checked here: otherwise one wrong name would turn "delete this article" into "delete all of that
// category".

import type { BothLanguages, UiLanguage } from '../language.ts'
import { type ToolArgs, unusedArgsWithValue } from './args.ts'
import { joinNames, toolError } from './toolError.ts'

export interface NamedThings<Thing> {
  /** The word for the things, as a sentence begins: "Feed". */
  noun: BothLanguages
  named: readonly Thing[]
  nameOf(thing: Thing): string
}

/** What the things are in: categories, feeds or a topic. */
export interface NamedPlaces<Thing> {
  /** The word for the places, as it stands inside a sentence: "category". */
  noun: BothLanguages
  named: ReadonlyArray<{ name: string; has(thing: Thing): boolean }>
  /** Returns the name of the place that has the thing, or undefined if none has. */
  placeOf(thing: Thing): string | undefined
  /** Tells the model what to do about a thing that is elsewhere. */
  advice: BothLanguages
}

/**
 * Throws unless each thing is in one of the places, and each place has one of the things. A call that names only things
 * or only places passes.
 */
export function assertAgreement<Thing>(things: NamedThings<Thing>, places: NamedPlaces<Thing>, lang: UiLanguage): void {
  if (things.named.length === 0 || places.named.length === 0) return
  const stray = things.named.find((thing) => !places.named.some((place) => place.has(thing)))
  if (stray !== undefined) {
    const [name, home] = [things.nameOf(stray), places.placeOf(stray)]
    const names = places.named.map((place) => place.name)
    throw toolError(lang, {
      zh: `${things.noun.zh}「${name}」不在${places.noun.zh}${names.map((place) => `「${place}」`).join('')}里${home === undefined ? '' : `，它在「${home}」`}。${places.advice.zh}`,
      en: `${things.noun.en} "${name}" is not in ${places.noun.en} ${names.map((place) => `"${place}"`).join(' or ')}${home === undefined ? '' : `; it is in "${home}"`}. ${places.advice.en}`,
    })
  }
  const unused = places.named.find((place) => !things.named.some((thing) => place.has(thing)))
  if (unused === undefined) return
  throw toolError(lang, {
    zh: `这次点名的，没有一个在${places.noun.zh}「${unused.name}」里。去掉它，或者为它单独调一次。`,
    en: `Nothing that this call names is in ${places.noun.en} "${unused.name}". Leave that out, or make a call of its own for it.`,
  })
}

declare const isPermitted: unique symbol

/** Every function that deletes asks for one. Can only be created by `refuseUnusedArgs`. */
export interface DeletionPermit {
  readonly [isPermitted]: true
}

/**
 * Throws if the call has an argument besides `used`, since that was most likely meant to name a part: "delete the items
 * of this feed that mention ice". Call this before anything is deleted, and before all of a topic, a feed or a category
 * is changed.
 */
export function refuseUnusedArgs(args: ToolArgs, used: readonly string[], lang: UiLanguage): DeletionPermit {
  const unused = unusedArgsWithValue(args, [...used, 'confirm'])
  if (unused.length === 0) return {} as DeletionPermit
  const names = joinNames(lang, unused)
  throw toolError(lang, {
    zh: `这次调用用不上这些参数：${names}。它们可能是想只指其中一部分，忽略它们，改掉或删掉的可能比用户要的多，所以什么都没有动。参数多余就去掉再调一次，否则把要改、要删的逐个点名。`,
    en: `This call has no use for these parameters: ${names}. They may have been meant to name only a part, and ignoring them could change or delete more than the user wants, so nothing was done. Drop them if they are superfluous, otherwise name exactly the things to change or delete.`,
  })
}

// The catalogue in the form of the translation library: one table for each language, plurals as keys with a suffix.
// It also tells the library's types which keys exist and which parameters each text needs.

import type { UiLanguage } from '@quillmere/core/language.ts'
import { IS_MAC } from '../platform/index.ts'
import { catalogue } from './catalogue.ts'
import type { PlainText, PluralText, Texts } from './text.ts'

type Catalogue = typeof catalogue
type Namespace = keyof Catalogue

/** The type of the English texts. A plural has the type of its general form, which names all parameters. */
type InEnglish<T> = {
  [K in keyof T]: T[K] extends PluralText ? T[K]['en']['other'] : T[K] extends PlainText ? T[K]['en'] : InEnglish<T[K]>
}

declare module 'i18next' {
  interface CustomTypeOptions {
    defaultNS: 'common'
    resources: InEnglish<Catalogue>
    strictInterpolationChecks: true
  }
}

interface Resource {
  [key: string]: string | Resource
}

export const NAMESPACES = Object.keys(catalogue) as Namespace[]

export const translationResources = { zh: inLanguage('zh'), en: inLanguage('en') }

/** Builds a namespace when its first text is needed, since the first screen needs only a few namespaces. */
function inLanguage(language: UiLanguage): Record<Namespace, Resource> {
  const made: Partial<Record<Namespace, Resource>> = {}
  const namespaces = {} as Record<Namespace, Resource>
  for (const namespace of NAMESPACES) {
    Object.defineProperty(namespaces, namespace, {
      enumerable: true,
      get: () => (made[namespace] ??= toResource(catalogue[namespace], language)),
    })
  }
  return namespaces
}

function toResource(texts: Texts, language: UiLanguage): Resource {
  const resource: Resource = {}
  for (const [key, text] of Object.entries(texts)) {
    if (!isText(text)) resource[key] = toResource(text, language)
    else if (typeof text.en === 'string') resource[key] = withSystemKeys(text[language] as string)
    else if (language === 'zh') resource[`${key}_other`] = text.zh
    else Object.assign(resource, { [`${key}_one`]: text.en.one, [`${key}_other`]: text.en.other })
  }
  return resource
}

/** The catalogue names keys as a Mac does. Returns the text with their names on this system. */
function withSystemKeys(text: string): string {
  return IS_MAC ? text : text.replaceAll('⌘', 'Ctrl+').replaceAll('⇧', 'Shift').replaceAll('⌫', 'Backspace')
}

/** A group may have keys named `zh` and `en` too, but those hold texts of their own. */
function isText(entry: PlainText | PluralText | Texts): entry is PlainText | PluralText {
  return typeof entry.zh === 'string'
}

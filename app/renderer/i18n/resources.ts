// The catalogue as the translation library takes it: one language after the other, plurals as suffixed keys.
// It also tells the library's types which keys exist and which parameters each text needs.

import type { UiLanguage } from '@quillmere/core/language.ts'
import { catalogue } from './catalogue.ts'
import type { PlainText, PluralText, Texts } from './text.ts'

type Catalogue = typeof catalogue
type Namespace = keyof Catalogue

/** A plural counts as its general form, which names all of its parameters. */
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

/** A namespace is made when the first of its texts is asked for: the first screen needs only a few of them. */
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
    else if (typeof text.en === 'string') resource[key] = text[language] as string
    else if (language === 'zh') resource[`${key}_other`] = text.zh
    else Object.assign(resource, { [`${key}_one`]: text.en.one, [`${key}_other`]: text.en.other })
  }
  return resource
}

/** A group may have keys named `zh` and `en` too, but those hold texts of their own. */
function isText(entry: PlainText | PluralText | Texts): entry is PlainText | PluralText {
  return typeof entry.zh === 'string'
}

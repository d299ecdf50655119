// A text with one bold phrase, marked in the catalogue by `<b>` and `</b>`.

import type { InterpolationMap, ParseKeys, TFunctionReturn, TOptions } from 'i18next'
import { useTranslation } from 'react-i18next'
import type { NAMESPACES } from './resources.ts'

type Namespaces = typeof NAMESPACES
type TextKey = Extract<ParseKeys<Namespaces>, `${string}:${string}`>
type Values<K extends TextKey> = InterpolationMap<TFunctionReturn<Namespaces, K, TOptions>>

type RichTextProps<K extends TextKey> = {
  /** The text's key with its namespace, as in `materials:deleteDialog.inTopic`. */
  text: K
} & (object extends Values<K> ? { values?: Values<K> } : { values: Values<K> })

export function RichText<K extends TextKey>({ text, values }: RichTextProps<K>) {
  const { t } = useTranslation()
  const lookUp = t as (key: string, options: object) => string
  const parameters = (values ?? {}) as Record<string, string | number>
  // The values go in after the split, so a title that contains markup is shown as it is written.
  const [before, phrase, after] = lookUp(text, { ...parameters, skipInterpolation: true })
    .split(/<\/?b>/)
    .map((part) => part.replace(/\{\{(\w+)\}\}/g, (_, name: string) => String(parameters[name])))
  return (
    <>
      {before}
      <b>{phrase}</b>
      {after}
    </>
  )
}

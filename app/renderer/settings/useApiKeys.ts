// The key fields of the settings dialog. Only fields that the user changed are written: a key that could not be read
// has an empty field, and saving that would delete the key.

import { useEffect, useState } from 'react'
import { KEY_PROVIDERS, type KeyProvider } from './keyProviders.ts'

export interface KeyField {
  /** The text of the field before the user touched it. */
  before: string
  text: string
  state: 'reading' | 'ready' | 'unreadable' | 'unsaved'
}

const READING: KeyField = { before: '', text: '', state: 'reading' }

/** Returns the key to write, which is empty to delete the stored one; null where nothing changed. */
function changedKey({ before, text }: KeyField): string | null {
  const key = text.trim()
  return text === before || key === before ? null : key
}

export function useApiKeys() {
  const [fields, setFields] = useState<Readonly<Record<string, KeyField>>>({})
  const fieldOf = ({ id }: KeyProvider) => fields[id] ?? READING
  const setField = ({ id }: KeyProvider, field: KeyField) => setFields((others) => ({ ...others, [id]: field }))

  // biome-ignore lint/correctness/useExhaustiveDependencies: read once for each opening of the dialog
  useEffect(() => {
    let isClosed = false
    for (const provider of KEY_PROVIDERS) {
      const show = (field: KeyField) => isClosed || setField(provider, field)
      provider.find().then(
        (key) => show({ before: key, text: key, state: 'ready' }),
        () => show({ before: '', text: '', state: 'unreadable' }),
      )
    }
    return () => {
      isClosed = true
    }
  }, [])

  async function saveField(provider: KeyProvider): Promise<boolean> {
    const field = fieldOf(provider)
    const key = changedKey(field)
    if (key === null) return false
    try {
      await provider.save(key)
    } catch (error) {
      setField(provider, { ...field, state: 'unsaved' })
      throw error
    }
    setField(provider, { before: key, text: key, state: 'ready' })
    return true
  }

  return {
    fieldOf,
    type: (provider: KeyProvider, text: string) => setField(provider, { ...fieldOf(provider), text, state: 'ready' }),
    /** Returns whether there was anything to save. Rejects when a key could not be saved; the others are saved. */
    async save(): Promise<boolean> {
      const outcomes = await Promise.allSettled(KEY_PROVIDERS.map(saveField))
      const failure = outcomes.find((outcome) => outcome.status === 'rejected')
      if (failure) throw failure.reason
      return outcomes.some((outcome) => outcome.status === 'fulfilled' && outcome.value)
    },
  }
}

// The code that pairs an outside assistant with this application, from the request until it expires.

import type { PairingCode } from '@quillmere/core/bridge/commands.ts'
import { messageOf } from '@quillmere/core/messageOf.ts'
import { useEffect, useState } from 'react'
import { invoke } from '../platform/index.ts'

export function usePairingCode() {
  const [pairing, setPairing] = useState<PairingCode | null>(null)
  const [isExpired, setIsExpired] = useState(false)
  const [isLoading, setIsLoading] = useState(false)
  const [error, setError] = useState<string | null>(null)

  /** Returns the error message, or null. The shown code stays until there is a new one. */
  async function request(): Promise<string | null> {
    setIsLoading(true)
    setError(null)
    try {
      const answer = await invoke('relay_request_pairing_code')
      setPairing(answer)
      setIsExpired(answer.expires_at <= Date.now())
      return null
    } catch (failure) {
      const message = messageOf(failure)
      setError(message)
      return message
    } finally {
      setIsLoading(false)
    }
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: one code for each opening
  useEffect(() => void request(), [])

  useEffect(() => {
    if (!pairing || isExpired) return
    const timer = setTimeout(() => setIsExpired(true), Math.max(0, pairing.expires_at - Date.now()))
    return () => clearTimeout(timer)
  }, [pairing, isExpired])

  return { code: pairing?.code ?? null, isExpired, isLoading, error, request }
}

// Pictures from the web whose address a tool has brought into a page load only after the user's click.

import { allowAddress, holdNewAddresses, isHeldAddress, isWebAddress } from '@quillmere/core/wiki/toolAddresses.ts'
import { useEffect, useState } from 'react'
import { create } from 'zustand'
import { execute, select } from '../../db/query.ts'
import { useWikiIndexStore } from '../useWikiIndexStore.ts'

/** The addresses that loaded since the start, so that a page that is drawn anew need not ask again. */
const useLoadedStore = create<{ addresses: ReadonlySet<string> }>()(() => ({ addresses: new Set() }))

/**
 * Holds the pictures that a tool's text brings. Call this before the text replaces `before`. The pictures that any page
 * has already keep loading.
 */
export async function holdNewPictures(before: string, after: string): Promise<void> {
  const pages = useWikiIndexStore.getState().index.byRel.values()
  await holdNewAddresses(
    { execute },
    before,
    after,
    pages.flatMap(({ webPictures = [] }) => webPictures),
  )
}

export async function loadPicture(address: string): Promise<void> {
  noteLoaded(address)
  await allowAddress({ execute }, address)
}

/** Returns whether the picture waits for the user's click; null until that is known. */
export function useIsPictureHeld(address: string): boolean | null {
  const hasLoaded = useLoadedStore(({ addresses }) => addresses.has(address))
  const isLoaded = hasLoaded || !isWebAddress(address)
  const [isHeld, setHeld] = useState<boolean | null>(null)
  useEffect(() => {
    if (isLoaded) return
    isPictureHeld(address).then(setHeld)
  }, [isLoaded, address])
  return isLoaded ? false : isHeld
}

export async function isPictureHeld(address: string): Promise<boolean> {
  if (!isWebAddress(address.trim())) return false
  const isHeld = await isHeldAddress({ select }, address).catch(() => true)
  if (!isHeld) noteLoaded(address)
  return isHeld
}

function noteLoaded(address: string): void {
  useLoadedStore.setState(({ addresses }) => ({ addresses: new Set(addresses).add(address) }))
}

// The sites from which pages may load pictures. An article can tell the model to write a picture whose address carries
// the user's words, so nothing is asked of a site before the user has allowed it.

import { create } from 'zustand'
import { readSetting, saveSetting } from '../db/settings.ts'

/** The hosts in one row, with a blank between them. */
const SETTING = 'picture_sites'

const useSitesStore = create<{ sites: readonly string[] }>()(() => ({ sites: [] }))

/** Call this before the wiki folder is known: then no page is drawn before its pictures may load. */
export async function loadPictureSites(): Promise<void> {
  const stored = await readSetting(SETTING)
  if (stored) useSitesStore.setState({ sites: stored.split(' ') })
}

/**
 * Returns the host that the browser would ask for this picture; empty where it would ask none. A port belongs to the
 * host, a user name does not, and foreign letters are encoded, so that no site can look like another. Where a site
 * redirects to another, that is part of its answer.
 */
export function siteOf(address: string): string {
  const url = URL.parse(address, location.href)
  return url && /^https?:$/.test(url.protocol) ? url.host : ''
}

export function pictureMayLoad(address: string, { sites } = useSitesStore.getState()): boolean {
  const site = siteOf(address)
  return site === '' || sites.includes(site)
}

export function usePictureMayLoad(address: string): boolean {
  return useSitesStore((state) => pictureMayLoad(address, state))
}

/** Allows all pictures of the site that this one comes from. */
export function allowSiteOf(address: string): void {
  if (pictureMayLoad(address)) return
  const sites = [...useSitesStore.getState().sites, siteOf(address)]
  useSitesStore.setState({ sites })
  saveSetting(SETTING, sites.join(' ')).catch((error) => console.warn('[wiki] could not keep an allowed site:', error))
}

// Makes a component of a page whose code is loaded on first use. `preload` loads it ahead of time.

import { type ComponentType, useEffect, useState } from 'react'

/** Call this at the top level of a module, so that each page stays the same component. */
export function onDemand<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let Page: ComponentType<Props> | null = null

  async function preload(): Promise<void> {
    Page ??= await load()
  }

  // React's own `lazy` shows its fallback even when the code is already loaded, for up to 300 ms.
  // biome-ignore lint/correctness/noComponentHookFactories: see above
  function PageOnDemand(props: Props) {
    const [, setOutcome] = useState<'loaded'>()
    useEffect(() => {
      preload().then(
        () => setOutcome('loaded'),
        (error) =>
          setOutcome(() => {
            throw error
          }),
      )
    }, [])
    return Page && <Page {...props} />
  }
  return Object.assign(PageOnDemand, { preload })
}

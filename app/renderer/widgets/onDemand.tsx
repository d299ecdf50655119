// A page whose code is not part of the first screen's. Asked for ahead of time, it is there when it is wanted.

import { type ComponentType, useEffect, useState } from 'react'

/** For use at the top of a module, so that each page stays one component. */
export function onDemand<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let Page: ComponentType<Props> | null = null

  async function preload(): Promise<void> {
    Page ??= await load()
  }

  // React's own `lazy` shows its fallback even for what is already there, and may keep it for 300 ms.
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

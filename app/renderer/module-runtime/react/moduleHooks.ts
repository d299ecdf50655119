// The bridge's state and texts as React hooks.
import type { ModuleState } from '@quillmere/core/wikiModuleSpec.ts'
import { useCallback, useEffect, useState, useSyncExternalStore } from 'react'
import { type ModuleApi, STATE_EVENT, TEXT_EDITING_EVENT, TEXTS_EVENT } from '../protocol.ts'

/** Defined by the bridge, which runs first. */
declare const quillmereModule: ModuleApi

type StateUpdate = ModuleState | ((current: ModuleState) => ModuleState)

const onState = subscriptionTo(STATE_EVENT)
const onTexts = subscriptionTo(TEXTS_EVENT)
const onTextEditing = subscriptionTo(TEXT_EDITING_EVENT)

/** Returns the saved state over the defaults of the first call. The setter replaces the whole saved state. */
export function useModuleState(defaults: ModuleState): [ModuleState, (update: StateUpdate) => void] {
  const [read] = useState(() => (): ModuleState => ({ ...defaults, ...quillmereModule.getState() }))
  const [state, show] = useState(read)
  useEffect(() => {
    show(read())
    return onState(() => show(read()))
  }, [read])
  const setState = useCallback(
    (update: StateUpdate) => quillmereModule.setState(typeof update === 'function' ? update(read()) : update),
    [read],
  )
  return [state, setState]
}

export function useModuleText(id: string, fallback: string): [string, (value: string) => void] {
  const text = useSyncExternalStore(onTexts, () => quillmereModule.getText(id, fallback))
  return [text, (value) => quillmereModule.setText(id, value)]
}

export const useIsTextEditing = (): boolean => useSyncExternalStore(onTextEditing, quillmereModule.isTextEditing)

function subscriptionTo(event: string): (listener: () => void) => () => void {
  return (listener) => {
    window.addEventListener(event, listener)
    return () => window.removeEventListener(event, listener)
  }
}

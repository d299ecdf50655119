// The frame's copy of the module's state and texts, and the API through which module code reads and changes them.
import {
  MODULE_STATE_LIMIT,
  MODULE_TEXTS_LIMIT,
  type ModuleState,
  type ModuleTexts,
  moduleByteLength,
} from '@quillmere/core/wikiModuleSpec.ts'
import { type HostMessageType, type ModuleApi, STATE_EVENT, TEXT_EDITING_EVENT, TEXTS_EVENT } from '../protocol.ts'
import { createThrottle } from '../throttle.ts'

const STATE_INTERVAL_MS = 50

/**
 * The bridge hands `api` to module code and keeps `receive` for itself, for what the page sends.
 */
export interface ModuleStore {
  api: ModuleApi
  receive(type: HostMessageType, value: unknown): void
}

export function createModuleStore(
  state: ModuleState,
  texts: ModuleTexts,
  postToHost: (type: 'state' | 'texts', value: unknown) => void,
): ModuleStore {
  let textEditing = false
  // With states set at 0, 10 and 20 ms, the page gets the first at once and the third at 50 ms;
  // the second is never sent.
  const stateToHost = createThrottle<ModuleState>(STATE_INTERVAL_MS, (latest) => postToHost('state', latest))

  function replaceModuleState(next: ModuleState): void {
    state = next
    fire(STATE_EVENT)
  }

  const api: ModuleApi = {
    // A clone, so that module code that changes the result in place does not change the stored
    // state without an event.
    getState: () => structuredClone(state),
    setState(next) {
      // The round trip detaches the state from the caller's object and drops what JSON cannot
      // hold, such as functions.
      const json = JSON.stringify(next)
      const copy = JSON.parse(json)
      if (
        typeof copy !== 'object' ||
        copy === null ||
        Array.isArray(copy) ||
        moduleByteLength(json) > MODULE_STATE_LIMIT
      )
        throw new Error('状态必须是 JSON 对象（最多 64 KB）')
      // The state goes out before the listeners hear of it, since one of them may set a newer state.
      stateToHost.push(copy)
      replaceModuleState(copy)
    },
    // An emptied text is still an own entry and comes back as '', not as the fallback. An id like
    // "toString" finds nothing inherited.
    getText: (id, fallback) => (Object.hasOwn(texts, id) ? (texts[id] as string) : fallback),
    setText(id, value) {
      if (!textEditing) return
      if (typeof id !== 'string' || id === '' || typeof value !== 'string')
        throw new Error('文字需要稳定 ID 和文本内容')
      // Built beside the old texts, so that a refused change leaves them as they were.
      const next = { ...texts, [id]: value }
      if (moduleByteLength(JSON.stringify(next)) > MODULE_TEXTS_LIMIT) throw new Error('模块文字最多 64 KB')
      texts = next
      postToHost('texts', texts)
      fire(TEXTS_EVENT)
    },
    isTextEditing: () => textEditing,
  }

  function receive(type: HostMessageType, value: unknown): void {
    if (type === 'state') {
      // A module state still waiting in the throttle is older than this one and would overwrite it
      // on the page.
      stateToHost.drop()
      replaceModuleState(value as ModuleState)
    } else if (type === 'texts') {
      texts = value as ModuleTexts
      fire(TEXTS_EVENT)
    } else if (type === 'textEditing') {
      textEditing = value === true
      fire(TEXT_EDITING_EVENT)
    }
  }

  return { api: Object.freeze(api), receive }
}

/**
 * Listeners run before this returns and read the store at once, so callers assign the new value
 * first.
 */
function fire(name: string): void {
  window.dispatchEvent(new Event(name))
}

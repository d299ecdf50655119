// Runs a module in a sandboxed frame that is as tall as its content, and says so when it does not start or fails.
import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import type { ModuleFormat, ModuleTexts } from '@quillmere/core/wikiModuleSpec.ts'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { i18n, useTranslation } from '../../i18n/index.ts'
import { Button } from '../../ui/index.ts'
import {
  MODULE_FRAME_MIN_HEIGHT,
  type ModuleLoad,
  type ModuleLoadHost,
  type ModulePage,
  startModuleLoad,
} from './moduleLoad.ts'
import {
  expectSignOfLife,
  joinProcess,
  leaveProcess,
  noteSignOfLife,
  noteStarted,
  type ProcessMember,
  restartProcess,
} from './moduleProcess.ts'

const MODULE_FRAME_INITIAL_HEIGHT = 180
const EMPTY_MODULE_TEXTS: ModuleTexts = {}

/**
 * The policy inside the module's document ends with that document. This one also binds whatever the frame loads next.
 */
const REQUIRED_POLICY = { csp: "frame-src 'none'; connect-src 'none'" }

export interface InteractiveModuleFrameProps extends Omit<ModulePage, 'texts' | 'textEditing'> {
  html: string
  format?: ModuleFormat
  code?: string
  title: string
  texts?: ModuleTexts
  textEditing?: boolean
}

interface FrameView {
  url: string | undefined
  height: number
  isLoading: boolean
  error: string
}

const LOADING: FrameView = { url: undefined, height: MODULE_FRAME_INITIAL_HEIGHT, isLoading: true, error: '' }

export function InteractiveModuleFrame(props: InteractiveModuleFrameProps) {
  const { html, format = 'html', code = '', title, texts = EMPTY_MODULE_TEXTS, textEditing = false } = props
  const source = format === 'react' ? code : html
  const { t } = useTranslation('editor')
  const [view, setView] = useState(LOADING)
  const [reloads, setReloads] = useState(0)
  const box = useRef<HTMLDivElement>(null)
  const frame = useRef<HTMLIFrameElement>(null)
  const page = useRef<ModulePage>({ ...props, texts, textEditing })
  const running = useRef<RunningModule>(null)

  useLayoutEffect(() => {
    page.current = { ...props, texts, textEditing }
    running.current?.getLoad()?.followPage()
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: a reload is the same module run anew
  useEffect(() => {
    setView(LOADING)
    const access = {
      getPage: () => page.current,
      getFrame: () => frame.current,
      isShown: () => box.current?.checkVisibility() === true,
    }
    running.current = runModule(format, source, access, (change) => setView((shown) => ({ ...shown, ...change })))
    return running.current.stop
  }, [format, source, reloads])

  function reload(): void {
    restartProcess()
    setReloads(reloads + 1)
  }

  return (
    <div ref={box} className="relative font-sans">
      {view.isLoading && (
        <div
          role="status"
          className="pointer-events-none absolute inset-0 grid place-items-center text-ink-3 text-small transition-opacity delay-200 starting:opacity-0"
        >
          {t('module.loading')}
        </div>
      )}
      {view.error && (
        <div
          role="alert"
          className="flex items-center gap-3 rounded-menu bg-danger-soft py-1.5 pr-1.5 pl-3 text-danger-press text-small"
        >
          <span className="wrap-anywhere min-w-0 flex-1">{view.error}</span>
          <Button variant="outline" size="sm" onClick={reload}>
            {t('module.reload')}
          </Button>
        </div>
      )}
      {view.isLoading && view.url === undefined ? (
        // No frame is made before the module's turn: even an empty one takes milliseconds, for which the page's text
        // would wait.
        <div style={{ height: view.height }} />
      ) : (
        // Each document gets a new element: a stuck frame cannot be navigated, and its loads are counted from zero.
        <iframe
          key={view.url}
          ref={frame}
          title={title}
          sandbox="allow-scripts"
          referrerPolicy="no-referrer"
          {...REQUIRED_POLICY}
          src={view.url}
          onLoad={view.url === undefined ? undefined : () => running.current?.getLoad()?.noteLoaded()}
          className="block w-full border-0 bg-paper"
          style={{ height: view.height }}
        />
      )}
    </div>
  )
}

interface RunningModule {
  /** Returns undefined while the module waits for its turn, and after it has failed. */
  getLoad(): ModuleLoad | undefined
  stop(): void
}

/** Loads the module when its turn comes, and again whenever the modules' process is restarted, until it fails. */
function runModule(
  format: ModuleFormat,
  source: string,
  { isShown, ...access }: Pick<ModuleLoadHost, 'getPage' | 'getFrame'> & Pick<ProcessMember, 'isShown'>,
  show: (change: Partial<FrameView>) => void,
): RunningModule {
  let load: ModuleLoad | undefined
  let isFirstLoad = true

  function endLoad(): void {
    load?.end()
    load = undefined
  }

  function stop(): void {
    endLoad()
    leaveProcess(member)
  }

  function fail(error: string): void {
    stop()
    show({ url: undefined, height: MODULE_FRAME_MIN_HEIGHT, isLoading: false, error })
  }

  const member: ProcessMember = {
    start() {
      load = startModuleLoad(format, source, host)
    },
    suspend() {
      endLoad()
      show({ url: undefined, isLoading: true, error: '' })
    },
    ping: () => load?.ping(),
    isShown,
  }

  const host: ModuleLoadHost = {
    ...access,
    onDocument(url) {
      show({ url })
      // The process may be stuck in another module's loop. This is asked only once, so that a missing bridge ends in a
      // time-out.
      if (isFirstLoad) expectSignOfLife()
      isFirstLoad = false
    },
    onAlive: noteSignOfLife,
    onReady() {
      show({ isLoading: false })
      noteStarted(member)
    },
    onHeight: (height) => show({ height }),
    onError: (error) => show({ isLoading: false, error }),
    onFailure: (cause) => fail(errorMessageOr(cause, i18n.t('editor:module.loadFailed'))),
    onTimeout() {
      fail(i18n.t('editor:module.startTimeout'))
      restartProcess()
    },
    onMoved() {
      member.suspend()
      leaveProcess(member)
      joinProcess(member)
    },
  }

  joinProcess(member)
  return { getLoad: () => load, stop }
}

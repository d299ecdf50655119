// Plays the file of a recording from the saved position, and saves the new one.

import { type RefObject, useCallback, useEffect, useRef, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import type { Book } from '../../library/book.ts'
import { fileExtension } from '../../library/import/title.ts'
import { saveTranscriptPosition } from '../../library/transcription/transcriptService.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { finishBeforeEnding } from '../../platform/ending.ts'
import { convertFileSrc, invoke, isDesktop } from '../../platform/index.ts'
import { Notice } from '../../ui/index.ts'

const VIDEO_EXTS = ['mp4', 'mov']
const SAVE_INTERVAL_MS = 3000
/** A position this close to the end counts as the end, and playing begins again at the start. */
const END_MS = 1000

export interface MediaPlayerProps {
  book: Book
  startMs: number
  /** Called several times a second while the recording plays. */
  onTime: (nowMs: number) => void
  player: RefObject<HTMLMediaElement | null>
}

export function MediaPlayer({ book, startMs, onTime, player }: MediaPlayerProps) {
  const { t } = useTranslation('reader')
  const { id, mediaPath } = book
  const url = useMediaUrl(mediaPath)
  const [isBroken, setIsBroken] = useState(false)
  const lastSavedAt = useRef(0)

  const attach = useCallback(
    (media: HTMLMediaElement | null) => {
      if (!media) return
      player.current = media
      const savePlace = async () => {
        if (media.currentTime > 0) await saveTranscriptPosition(id, media.currentTime * 1000).catch(() => {})
      }
      const stopSaving = finishBeforeEnding(savePlace)
      return () => {
        player.current = null
        void savePlace().finally(stopSaving)
      }
    },
    [id, player],
  )

  function resume({ currentTarget: media }: { currentTarget: HTMLMediaElement }): void {
    if (startMs <= 0) return
    if (startMs < media.duration * 1000 - END_MS) media.currentTime = startMs / 1000
    else onTime(-1)
  }

  function follow({ currentTarget: { currentTime, duration } }: { currentTarget: HTMLMediaElement }): void {
    onTime(currentTime * 1000)
    const now = Date.now()
    if (now - lastSavedAt.current <= SAVE_INTERVAL_MS) return
    lastSavedAt.current = now
    // A failed save does no harm, since the next one follows in a moment.
    saveTranscriptPosition(id, currentTime * 1000).catch(() => {})
    if (!(duration > 0)) return
    const progressPercent = Math.round((currentTime / duration) * 100)
    useBookStore
      .getState()
      .saveProgress(id, { progressPercent, lastReadAt: now })
      .catch(() => {})
  }

  if (url === '' || isBroken)
    return <Notice className="mx-gutter mt-3 self-center">{t('transcript.mediaMissing')}</Notice>
  const isVideo = VIDEO_EXTS.includes(fileExtension(mediaPath ?? ''))
  const Media = isVideo ? 'video' : 'audio'
  return (
    <div className="flex min-h-14 shrink-0 items-center justify-center border-line border-b px-gutter">
      {url && (
        <Media
          ref={attach}
          src={url}
          controls
          controlsList="nodownload"
          className={isVideo ? 'max-h-[40vh] max-w-full' : 'h-10 w-full max-w-170'}
          onLoadedMetadata={resume}
          onTimeUpdate={follow}
          onError={() => setIsBroken(true)}
        />
      )}
    </div>
  )
}

/**
 * Returns the file's address: null until the main process lets the window load the file, and an empty text when there
 * is no file.
 */
function useMediaUrl(path: string | undefined): string | null {
  const hasFile = path !== undefined && isDesktop()
  const [url, setUrl] = useState<string | null>(null)
  useEffect(() => {
    if (!hasFile) return
    let isShown = true
    invoke('allow_media_file', { path })
      .catch(() => {}) // loading the file then fails, too, which shows a notice
      .then(() => isShown && setUrl(convertFileSrc(path)))
    return () => {
      isShown = false
    }
  }, [hasFile, path])
  return hasFile ? url : ''
}

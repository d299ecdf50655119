// The video above the text of its page. It plays in a frame, on a page that the main process serves.

import { type MouseEvent, useEffect, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { invoke, isDesktop, openUrl } from '../../platform/index.ts'
import { serviceAddress } from '../../platform/services.ts'
import { buttonVariants, cn, Notice } from '../../ui/index.ts'
import { checkYoutubeEmbeddable } from './embeddable.ts'

/**
 * Only the ready state has an address, so the type check rejects a frame that is rendered before
 * the address is known.
 */
type Player = { state: 'loading' | 'blocked' | 'failed' } | { state: 'ready'; address: string }

/** The player of one video. Mount it anew for another. */
export function YoutubePlayer({ videoId }: { videoId: string }) {
  const { t } = useTranslation('reader')
  const [player, setPlayer] = useState<Player>({ state: 'loading' })
  // Used by the frame and by the link alike. A link that cannot be opened therefore also replaces
  // a player that is ready, or the blocked notice, with the failure notice.
  const fail = () => setPlayer({ state: 'failed' })
  // The effect does not go back to 'loading' when videoId changes: the old player would stay until
  // the new answer arrives. That is why another video needs a new mount.
  useEffect(() => {
    let isShown = true
    // The catch comes before the then, so a failed search becomes an ordinary player state and
    // passes the same isShown test as a found one.
    findPlayer(videoId)
      .catch((): Player => ({ state: 'failed' }))
      .then((found) => isShown && setPlayer(found))
    // An answer that arrives after unmounting, or after a change of the video, is dropped here
    // instead of overwriting the newer state.
    return () => {
      isShown = false
    }
  }, [videoId])

  const link = (label: string) => <VideoLink videoId={videoId} label={label} onFail={fail} />
  return (
    <section aria-label={t('youtube.sectionLabel')} className="mx-auto max-w-180 px-8 pt-8">
      {player.state === 'blocked' && (
        <Notice actions={link(t('youtube.openOnYouTubeStandalone'))}>{t('youtube.embedBlocked')}</Notice>
      )}
      {player.state === 'failed' && <Notice>{t('youtube.loadFailed')}</Notice>}
      {player.state === 'loading' && (
        <p role="status" className="grid aspect-video min-h-50 w-full place-items-center bg-hover text-ink-3">
          {t('youtube.loading')}
        </p>
      )}
      {player.state === 'ready' && (
        <iframe
          title={t('youtube.playerTitle')}
          src={player.address}
          // The frame must not navigate the top page: one click would let the site replace the whole window with a page
          // of its own.
          sandbox="allow-scripts allow-same-origin allow-popups allow-presentation"
          allow="autoplay; encrypted-media; picture-in-picture; fullscreen"
          referrerPolicy="strict-origin-when-cross-origin"
          onError={fail}
          className="aspect-video min-h-50 w-full bg-black"
        />
      )}
      {player.state !== 'blocked' && (
        <p className="mt-2 text-ink-3 text-small">
          {t('youtube.networkHintBefore')} {link(t('youtube.openOnYouTube'))}
          {t('youtube.networkHintAfter')}
        </p>
      )}
    </section>
  )
}

/**
 * Rejects when the main process gives no address; the caller turns that into the 'failed' state.
 */
async function findPlayer(videoId: string): Promise<Player> {
  // Only a definite false blocks the video. The answer null means that nothing could be found out,
  // and then the player is tried anyway: a video wrongly taken for blocked could not be played
  // here at all.
  if ((await checkYoutubeEmbeddable(videoId)) === false) return { state: 'blocked' }
  const address = isDesktop()
    ? await invoke('get_youtube_player_url', { videoId })
    : `${serviceAddress('youtube')}/embed/${videoId}`
  return { state: 'ready', address }
}

/**
 * A real link in both environments, so that it has an address and the usual link behaviour; only
 * the click is handled differently on the desktop.
 */
function VideoLink({ videoId, label, onFail }: { videoId: string; label: string; onFail: () => void }) {
  const address = `${serviceAddress('youtube')}/watch?v=${videoId}`
  function open(event: MouseEvent): void {
    // In a browser the anchor opens the new tab by itself. On the desktop its default action is
    // stopped first, and the address goes to openUrl, whose failure is reported through onFail.
    if (!isDesktop()) return
    event.preventDefault()
    openUrl(address).catch(onFail)
  }
  return (
    <a
      href={address}
      target="_blank"
      rel="noopener noreferrer"
      onClick={open}
      className={cn(buttonVariants({ variant: 'link', size: 'sm' }), 'h-auto')}
    >
      {label}
    </a>
  )
}

// A picture of a page: a file of the wiki folder or an address on the web, and a placeholder where there is none, or
// where the user has not allowed the site yet.

import { resolveLocalHref } from '@quillmere/core/wiki/localHref.ts'
import { ImageIcon, ImageOff } from 'lucide-react'
import { type ComponentProps, type MouseEvent, useEffect, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { fetchImageAsDataUrl, isGuardedPicture } from '../../library/import/web/webPage.ts'
import { cn, focusRing } from '../../ui/index.ts'
import { allowSiteOf, siteOf, usePictureMayLoad } from '../../wiki/pictureSites.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { readImage } from '../../wiki/wikiService.ts'

interface WikiImageProps extends Omit<ComponentProps<'img'>, 'src'> {
  src?: string
  /** The page that a relative source starts from. */
  pageRel: string
}

export function WikiImage({ src = '', pageRel, ...props }: WikiImageProps) {
  const root = useWikiStore((state) => state.root)
  const resolved = resolveLocalHref(src, pageRel)
  if (resolved.kind === 'external') return <WebPicture key={src} address={src.trim()} {...props} />
  if (resolved.kind === 'invalid' || !root) return <Placeholder alt={props.alt} failed />
  return <Picture key={`${root}\0${resolved.rel}`} root={root} address={resolved.rel} title={resolved.rel} {...props} />
}

const FRAME =
  'inline-flex max-w-full items-center gap-1.5 rounded-control border border-line-2 border-dashed px-2 py-0.5 align-middle font-sans text-ink-3 text-small'

interface PictureProps extends ComponentProps<'img'> {
  /** The wiki folder. When it is given, `address` is a path inside it. */
  root?: string
  address: string
}

function WebPicture(props: PictureProps) {
  const { address } = props
  return usePictureMayLoad(address) ? <Picture {...props} /> : <AllowSiteButton address={address} />
}

function AllowSiteButton({ address }: { address: string }) {
  const { t } = useTranslation('editor')
  function allow(event: MouseEvent): void {
    // The click must not open a link whose words the picture may be.
    event.preventDefault()
    event.stopPropagation()
    allowSiteOf(address)
  }
  return (
    <button
      type="button"
      data-picture-note
      title={address}
      onClick={allow}
      className={cn(FRAME, focusRing, 'hover:bg-hover hover:text-ink active:bg-press')}
    >
      <ImageIcon size={14} strokeWidth={1.6} className="shrink-0" />
      <span className="wrap-anywhere min-w-28 text-left">{t('image.show', { host: siteOf(address) })}</span>
    </button>
  )
}

function Picture({ root, address, alt, className, ...props }: PictureProps) {
  const isDirect = !root && !isGuardedPicture(address)
  // The picture's data: undefined while it is read, null when that failed.
  const [source, setSource] = useState<string | null | undefined>(isDirect ? address : undefined)

  useEffect(() => {
    if (isDirect) return
    const reading = root ? readLocalImage(root, address) : fetchImageAsDataUrl(address)
    reading.then(setSource, () => setSource(null))
  }, [isDirect, root, address])

  if (!source) return <Placeholder alt={alt} failed={source === null} />
  return (
    <img
      src={source}
      alt={alt}
      className={cn('inline-block max-w-full rounded-control align-bottom', className)}
      onError={() => setSource(null)}
      {...props}
    />
  )
}

/** Reads a picture of the wiki folder. Other editors write a blank in a file's name as "%20". */
function readLocalImage(root: string, rel: string): Promise<string> {
  return readImage(root, rel).catch((error) => {
    if (!rel.includes('%')) throw error
    return readImage(root, decodeURIComponent(rel))
  })
}

function Placeholder({ alt, failed }: { alt?: string; failed: boolean }) {
  const { t } = useTranslation('editor')
  const unavailable = alt ? t('image.unavailableNamed', { alt }) : t('image.unavailable')
  return (
    <span data-picture-note className={FRAME}>
      {failed && <ImageOff size={14} />}
      <span className="truncate">{failed ? unavailable : t('image.loading')}</span>
    </span>
  )
}

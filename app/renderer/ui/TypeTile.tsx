// The kind of a source or page, as a small coloured tile before its title.

import {
  AudioLines,
  Book,
  Feather,
  FileText,
  Folder,
  Globe,
  Lightbulb,
  type LucideIcon,
  Shapes,
  TextQuote,
} from 'lucide-react'
import { cn } from './cn.ts'

const kinds = {
  epub: { Icon: Book, colour: 'text-type-epub' },
  pdf: { Icon: FileText, colour: 'text-type-pdf' },
  article: { Icon: Globe, colour: 'text-type-article' },
  transcript: { Icon: AudioLines, colour: 'text-type-video' },
  topic: { Icon: Folder, colour: 'text-warn' },
  output: { Icon: Feather, colour: 'text-accent' },
  excerpt: { Icon: TextQuote, colour: 'text-accent' },
  concept: { Icon: Lightbulb, colour: 'text-accent' },
  entity: { Icon: Shapes, colour: 'text-accent' },
} satisfies Record<string, { Icon: LucideIcon; colour: string }>

export type TileKind = keyof typeof kinds

export function TypeTile({
  kind,
  size = 'default',
  className,
}: {
  kind: TileKind
  /** 32 px in lists, 22 px in tables. */
  size?: 'default' | 'sm'
  className?: string
}) {
  // A newer release may have stored a kind that is unknown here.
  const { Icon, colour } = kinds[kind] ?? kinds.article
  // The ground is mixed with the page's white instead of transparent, so that a tile looks the same on a selected row.
  const ground = 'bg-[color-mix(in_srgb,currentColor_11%,var(--paper))]'
  const box = size === 'sm' ? 'size-5.5 rounded-control' : 'size-8 rounded-menu'
  return (
    <span aria-hidden="true" className={cn('grid shrink-0 place-items-center', ground, box, colour, className)}>
      <Icon className={size === 'sm' ? 'size-3.5' : 'size-4.5'} />
    </span>
  )
}

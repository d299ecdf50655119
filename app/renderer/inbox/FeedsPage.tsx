// The feeds: the daily briefing, their items, and what is followed.

import { useInboxStore } from '../feeds/useInboxStore.ts'
import { useTranslation } from '../i18n/index.ts'
import { NothingHereYet } from '../widgets/NothingHereYet.tsx'

export interface FeedsPageProps {
  view: 'list' | 'item' | 'manager'
  /** The item of the view "item". */
  itemId?: string | undefined
  onOpenItem: (itemId: string) => void
  onOpenManager: () => void
  /** With null the list shows all feeds, with an id that feed alone, without either what it showed before. */
  onOpenInbox: (feedId?: string | null) => void
  onOpenBook: (bookId: string) => void
  /** Puts the source in the place of this screen. */
  onOpenSavedBook: (bookId: string) => void
  onOpenPage: (rel: string) => Promise<void>
}

export function FeedsPage({ view }: FeedsPageProps) {
  const { t } = useTranslation(['feeds', 'app'])
  const feedView = useInboxStore((state) => state.feedView)
  const shown = view === 'manager' ? 'manage' : view === 'item' ? 'stream' : feedView
  return (
    <NothingHereYet items={[{ label: t('nav.feeds') }, { label: t(`views.${shown}`) }]} what={t('app:notYet.feeds')} />
  )
}

// A concept or entity page belongs to every topic that uses it, so it is edited only between Edit and Done.

import { isKnowledgeType } from '@quillmere/core/wiki/pageTypes.ts'
import { Pencil } from 'lucide-react'
import { type Ref, useMemo, useRef, useState } from 'react'
import { toast } from 'sonner'
import { relatedBookIdsOfPage, topicsUsingPage } from '../../editor/relatedPages.ts'
import { useTranslation } from '../../i18n/index.ts'
import { shortened } from '../../i18n/shortened.ts'
import { Button, Chip, cn, Hint } from '../../ui/index.ts'
import { flashIntoView } from '../../widgets/flashIntoView.ts'
import { pageTypeOfRel, type WikiIndex } from '../../wiki/wikiIndex.ts'
import { BookBacklinksRow } from './BookSourceCard.tsx'
import { SHARED_EDITING_CLASS } from './docCardClasses.ts'
import type { PageDocument } from './usePageDocument.ts'

/**
 * Only the chip's label is cut to this length; the hint around it carries the full title.
 */
const CHIP_TITLE_LENGTH = 12

/**
 * The banner keeps no state of its own. `useSharedPage` decides whether editing is on, and the one
 * button reports both Edit and Done through `onToggle`.
 */
interface SharedByTopicsBannerProps {
  users: ReadonlyArray<{ rel: string; title: string }>
  editing: boolean
  bannerRef?: Ref<HTMLFieldSetElement> | undefined
  onToggle(): void
  onOpenTopic(rel: string): void
}

function SharedByTopicsBanner({ users, editing, bannerRef, onToggle, onOpenTopic }: SharedByTopicsBannerProps) {
  const { t } = useTranslation('page')
  // Forms the end of a translation key: three topics while editing give `shared.editingMany`, and
  // no topic while viewing gives `shared.viewNone`. Each of the six combinations needs a text.
  const howMany = users.length > 1 ? 'Many' : users.length === 1 ? 'One' : 'None'
  return (
    <fieldset
      ref={bannerRef}
      aria-label={t('shared.label')}
      className={cn(
        'mb-4.5 flex min-w-0 items-center gap-3 rounded-menu py-2 pr-2 pl-3 text-small',
        editing ? 'bg-warn-soft text-warn-ink' : 'bg-wash text-ink-2',
      )}
    >
      <div className="flex min-w-0 flex-1 flex-wrap items-center gap-1.5">
        <span>
          {editing && <Pencil className="-mt-0.5 mr-1.5 inline size-3.5" />}
          {t(`shared.${editing ? 'editing' : 'view'}${howMany}`)}
        </span>
        {users.map(({ rel, title }) => (
          <Hint key={rel} text={title}>
            <Chip className="bg-paper" onClick={() => onOpenTopic(rel)}>
              {shortened(title, CHIP_TITLE_LENGTH)}
            </Chip>
          </Hint>
        ))}
      </div>
      <Button variant={editing ? 'default' : 'outline'} size="sm" onClick={() => onToggle()}>
        {!editing && <Pencil className="size-3.5" />}
        {t(editing ? 'shared.done' : 'shared.edit')}
      </Button>
    </fieldset>
  )
}

interface SharedPageOptions extends Pick<SharedByTopicsBannerProps, 'onOpenTopic'> {
  page: PageDocument
  index: WikiIndex
  /** The notice when Done could not save the page. */
  saveFailed: string
  onOpenSource(bookId: string): void
}

/** Returns what a view shows around a shared page; for any other page that is nothing. */
export function useSharedPage({ page, index, saveFailed, onOpenTopic, onOpenSource }: SharedPageOptions) {
  const { t } = useTranslation('page')
  const { rel, flush } = page
  // Judged from the path alone, so the answer does not depend on the page having an entry in the
  // index.
  const isShared = isKnowledgeType(pageTypeOfRel(rel))
  // A topic without an index entry is left out here, so the chips, the banner's wording and the
  // count in the notice agree.
  const users = useMemo(() => topicsUsingPage(index, rel).flatMap((user) => index.byRel.get(user) ?? []), [index, rel])
  const bookIds = useMemo(() => relatedBookIdsOfPage(index, rel), [index, rel])
  const bannerRef = useRef<HTMLFieldSetElement>(null)
  // Editing ends when the view shows another page, and stays on while the text cannot be saved.
  const [editedRel, setEditedRel] = useState<string | null>(null)
  // Setting state during the render makes React render again before anything is shown. A rename
  // changes `rel` too and so also ends editing, and returning to the earlier page does not resume
  // it.
  if (editedRel !== null && editedRel !== rel) setEditedRel(null)
  const editing = editedRel === rel
  // Also returned to the view, which can switch editing by itself. Doing so neither saves the page
  // nor flashes the banner, unlike `onToggle`.
  const setEditing = (isOn: boolean) => setEditedRel(isOn ? rel : null)

  // Edit takes effect at once, whereas Done first waits for `flush`. If that answers false, the
  // file does not hold the text, so editing stays on and the caller's `saveFailed` notice is
  // shown.
  async function onToggle(): Promise<void> {
    if (!editing) {
      setEditing(true)
      flashIntoView(() => bannerRef.current)
    } else if (await flush()) {
      setEditing(false)
      // The count is named only when several topics share the page; with one or none the plain
      // notice is used.
      toast.success(users.length > 1 ? t('docCard.savedShared', { count: users.length }) : t('docCard.saved'))
    } else {
      toast.error(saveFailed)
    }
  }
  // `banner` and `textClass` are false when they do not apply, which React and class helpers skip.
  // `sources` is built whatever the page's type, from the book ids related to it.
  return {
    isShared,
    editing,
    setEditing,
    textClass: editing && SHARED_EDITING_CLASS,
    banner: isShared && (
      <SharedByTopicsBanner
        users={users}
        editing={editing}
        bannerRef={bannerRef}
        onToggle={onToggle}
        onOpenTopic={onOpenTopic}
      />
    ),
    sources: <BookBacklinksRow bookIds={bookIds} onOpen={onOpenSource} />,
  }
}

// The head of a page: its title, and the line of facts under it.

import { Children, type ReactNode } from 'react'
import { PageEditors } from '../../editor/EditedByAvatars.tsx'
import { DOC_META_ROW_CLASS, DOC_TITLE_CLASS } from './docCardClasses.ts'

interface PageMetaLineProps {
  /** Stands before the facts: a dot or buttons. */
  mark?: ReactNode
  /** The facts, which are joined by " · ". Those that are null or false are left out. */
  children: ReactNode
  /** The page whose editors are shown at the right. */
  editorsOf?: string | undefined
  /** Stands on a line of its own. */
  note?: ReactNode
}

/** The title is missing where it is a field. */
export function PageHead({ title, ...line }: PageMetaLineProps & { title: ReactNode }) {
  return (
    <>
      {title && <h2 className={DOC_TITLE_CLASS}>{title}</h2>}
      <PageMetaLine {...line} />
    </>
  )
}

export function PageMetaLine({ mark, children, editorsOf, note }: PageMetaLineProps) {
  const facts = Children.toArray(children)
  return (
    <div className={DOC_META_ROW_CLASS}>
      {mark}
      {facts.length > 0 && <span>{facts.flatMap((fact, place) => (place > 0 ? [' · ', fact] : fact))}</span>}
      {editorsOf && <PageEditors rel={editorsOf} />}
      {note && <p className="w-full">{note}</p>}
    </div>
  )
}

// The head of a page: its title, and the line of facts under it.

import { Children, type ReactNode } from 'react'
import { PageEditors } from '../../editor/EditedByAvatars.tsx'
import { DOC_META_ROW_CLASS, DOC_TITLE_CLASS } from './docCardClasses.ts'

interface PageHeadProps {
  /** Missing where the title stands elsewhere, or is a field. */
  title?: ReactNode
  /** Stands before the facts: a dot or buttons. */
  mark?: ReactNode
  /** The facts, which are joined by " · ". Those that are null or false are left out. */
  children: ReactNode
  /** The page whose editors are shown at the right. */
  editorsOf?: string | undefined
  /** Stands on a line of its own. */
  note?: ReactNode
}

export function PageHead({ title, mark, children, editorsOf, note }: PageHeadProps) {
  const facts = Children.toArray(children)
  return (
    <>
      {title && <h2 className={DOC_TITLE_CLASS}>{title}</h2>}
      <div className={DOC_META_ROW_CLASS}>
        {mark}
        {facts.length > 0 && <span>{facts.flatMap((fact, place) => (place > 0 ? [' · ', fact] : fact))}</span>}
        {editorsOf && <PageEditors rel={editorsOf} />}
        {note && <p className="w-full">{note}</p>}
      </div>
    </>
  )
}

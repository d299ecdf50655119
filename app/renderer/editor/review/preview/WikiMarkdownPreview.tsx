// Draws markdown of the wiki without an editor, which is far lighter: for the unchanged blocks of a review.

import { Blocks } from 'lucide-react'
import { type ComponentProps, createContext, type MouseEvent, memo, useContext, useMemo } from 'react'
import Markdown, { type Components, defaultUrlTransform, type ExtraProps } from 'react-markdown'
import rehypeKatex from 'rehype-katex'
import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkCjkStrikethrough from 'remark-cjk-friendly-gfm-strikethrough'
import remarkDirective from 'remark-directive'
import remarkGfm from 'remark-gfm'
import remarkMath from 'remark-math'
import { requestOpenFeedItem } from '../../../feeds/useInboxRequestStore.ts'
import { useTranslation } from '../../../i18n/index.ts'
import { BookCitationChip } from '../../nodes/BookCitationChip.tsx'
import { CitationChip } from '../../nodes/CitationChip.tsx'
import { useCitedBook } from '../../nodes/citedBook.ts'
import { WIKI_CONTAINER_CLASSES, wikiGridClass } from '../../nodes/containerClasses.ts'
import { EMPTY_NODE_CONTEXT, type WikiNodeContext } from '../../nodes/nodeContext.ts'
import { WikiImage } from '../../nodes/WikiImage.tsx'
import { wikiDirectivePlugin } from './wikiDirectivePlugin.ts'
import { classifyWikiHref, isWikiAddress, wikilinksToLinks } from './wikiHrefs.ts'
import 'katex/dist/katex.min.css'
import '../../pageText.css'

/**
 * Apart from `body` and `rel`, the context is optional, so a caller without a title index or
 * callbacks can still draw a page.
 */
interface WikiMarkdownPreviewProps extends Partial<WikiNodeContext> {
  body: string
  rel: string
}

type Props<Tag extends 'a' | 'div' | 'pre'> = ComponentProps<Tag> & ExtraProps

/**
 * The markdown renderer creates the components below itself and hands them only what belongs to
 * their element. What they need to know about the page reaches them through this context.
 */
const PageContext = createContext(EMPTY_NODE_CONTEXT)

/**
 * `remarkDirective` yields directive nodes, and `wikiDirectivePlugin` turns these into `div`s with
 * data attributes, which `Container` styles, or back into text as it was written.
 */
const REMARK_PLUGINS = [
  remarkGfm,
  remarkCjkFriendly,
  remarkCjkStrikethrough,
  remarkMath,
  remarkDirective,
  wikiDirectivePlugin,
]

/**
 * Defined once, because functions made anew at each render would be new component types to React,
 * which would then remount the links and pictures.
 */
const COMPONENTS: Components = {
  a: Link,
  div: Container,
  pre: CodeBlock,
  // A hook is allowed here, since React renders this function as a component.
  img: ({ src, alt }) => <WikiImage src={src} alt={alt} pageRel={useContext(PageContext).rel} />,
  table: ({ children }) => (
    <div className="tableWrapper">
      <table className="[&_th]:whitespace-nowrap">{children}</table>
    </div>
  ),
}

export function WikiMarkdownPreview(props: WikiMarkdownPreviewProps) {
  const { body, names = EMPTY_NODE_CONTEXT.names, onOpenPage = EMPTY_NODE_CONTEXT.onOpenPage, ...page } = props
  // The result is a string, so a new `names` that resolves the links alike yields an equal one and
  // `Rendered` skips its parse. The links still see the new index, because context reaches them
  // past the memo.
  const markdown = useMemo(() => wikilinksToLinks(body, names, page.fromType), [body, names, page.fromType])
  return (
    <div className="page-text">
      <PageContext value={{ ...page, names, onOpenPage }}>
        <Rendered markdown={markdown} />
      </PageContext>
    </div>
  )
}

/** The renderer parses its text at every render. */
const Rendered = memo(function Rendered({ markdown }: { markdown: string }) {
  // The default transform empties addresses whose scheme it does not know, `wiki:` among them, so
  // our own pass unchanged. Picture addresses do too, or a `data:` picture would be lost before
  // `WikiImage` gets it.
  return (
    <Markdown
      remarkPlugins={REMARK_PLUGINS}
      rehypePlugins={[rehypeKatex]}
      components={COMPONENTS}
      urlTransform={(url, attribute) => (attribute === 'src' || isWikiAddress(url) ? url : defaultUrlTransform(url))}
    >
      {markdown}
    </Markdown>
  )
})

/**
 * Reads back the address that `wikilinksToLinks` wrote and draws the link by its kind. For
 * example, `wiki:questions%2FTopic%20A.md#%5Ek3x9aa` is a page with a block id and becomes a
 * citation chip.
 */
function Link({ href = '', title, children }: Props<'a'>) {
  const { t } = useTranslation('editor')
  const { names, fromType, onOpenPage, onOpenBook } = useContext(PageContext)
  const link = classifyWikiHref(href, names, fromType)
  // Hooks must run in the same order at every render, so the book is looked up for links of every
  // kind, not just inside the `book` case.
  const [bookId, position] = link.kind === 'book' ? [link.bookId, link.position] : ['']
  const source = useCitedBook(onOpenBook, bookId, position)
  const deadLink = (reason: string) => (
    <span className="page-link" aria-disabled title={reason}>
      {children}
    </span>
  )
  function ownLink(hint: string, open: () => void, isDead?: boolean) {
    function onClick(event: MouseEvent): void {
      // The `href` may have our own `wiki:` scheme, which the browser must not try to follow.
      event.preventDefault()
      open()
    }
    return (
      <a href={href} title={hint} className="page-link" aria-disabled={isDead} onClick={onClick}>
        {children}
      </a>
    )
  }

  switch (link.kind) {
    case 'feed':
      return (
        <CitationChip title={t('link.feedSource')} onClick={() => requestOpenFeedItem(link.itemId)}>
          {children}
        </CitationChip>
      )
    case 'book': {
      const { isGone, open } = source
      // `[[book:abc]]` is rewritten to a link with no text, so missing children mean a citation
      // without an alias. With an alias, the link shows those words.
      if (!children) return <BookCitationChip position={position} isGone={isGone} onOpen={open} />
      const hint = t(open && !isGone ? 'link.readBook' : 'bookCitation.unavailable')
      // A book that is gone still gets a clickable link if there is an `open`, though it is marked
      // as disabled. Only without `open` is it a plain span.
      return open ? ownLink(hint, open, isGone) : deadLink(hint)
    }
    case 'page': {
      const { rel, blockId } = link
      // Without a block id the link shows its name. With one, its text is the running number of
      // the citation, which suits a chip.
      if (!blockId) return ownLink(rel, () => onOpenPage(rel))
      return (
        <CitationChip title={rel} onClick={() => onOpenPage(rel, { blockId })}>
          {children}
        </CitationChip>
      )
    }
    case 'dangling':
      if (!link.blockId) return deadLink(t('link.pageMissing'))
      return (
        <CitationChip muted aria-disabled title={t('link.sourcePageMissing')}>
          {children}
        </CitationChip>
      )
    case 'external':
      // An address that the URL transform emptied is left out altogether, since an empty `href`
      // would point at the current page.
      return (
        <a href={href || undefined} title={title} target="_blank" rel="noopener noreferrer nofollow">
          {children}
        </a>
      )
  }
}

/**
 * `node` is taken out so that it does not land on the DOM element as an attribute. A container
 * with a name that the wiki does not know has no `data-wiki-block` and stays a plain `div`.
 */
function Container({ node, ...props }: Props<'div'> & { 'data-wiki-block'?: string; 'data-cols'?: string }) {
  const name = props['data-wiki-block']
  if (!name) return <div {...props} />
  return (
    <div {...props} className={name === 'grid' ? wikiGridClass(props['data-cols']) : WIKI_CONTAINER_CLASSES[name]} />
  )
}

function CodeBlock({ node, children }: Props<'pre'>) {
  const [code] = node?.children ?? []
  // The class name is a list in the syntax tree, and a list of one turns into just that name as a
  // string. A `pre` with anything else as its first child is drawn as ordinary code.
  const isModule = code?.type === 'element' && String(code.properties.className) === 'language-quillmere-module'
  return isModule ? <ModuleFencePlaceholder title={moduleFenceTitle(code.data?.meta)} /> : <pre>{children}</pre>
}

export function ModuleFencePlaceholder({ title }: { title: string }) {
  const { t } = useTranslation('editor')
  return (
    <div className="flex items-center gap-2 rounded-menu bg-hover px-3 py-2 font-sans text-ink-3 text-small">
      <Blocks size={16} strokeWidth={1.6} className="shrink-0" />
      <span className="truncate">{title ? t('module.placeholderWithTitle', { title }) : t('module.placeholder')}</span>
    </div>
  )
}

/** `meta` is the rest of the fence's first line. */
export function moduleFenceTitle(meta: string | null | undefined): string {
  try {
    // Missing or broken JSON throws and ends in the empty title, as does a `null` value. A title
    // of " Clock " becomes "Clock", and one that is not a string counts as none.
    const title: unknown = JSON.parse(meta ?? '').title
    return typeof title === 'string' ? title.trim() : ''
  } catch {
    return ''
  }
}

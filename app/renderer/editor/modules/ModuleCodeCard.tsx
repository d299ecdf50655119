// The card in which a module's title and code are written. Every change goes into the node at once.
import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { sourceKey } from '@quillmere/core/wikiModuleFence.ts'
import { MODULE_TITLE_MAX, type ModuleAttrs, type ModuleFormat } from '@quillmere/core/wikiModuleSpec.ts'
import { Trash2 } from 'lucide-react'
import { type ClipboardEvent, useLayoutEffect, useRef, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import {
  Button,
  cn,
  IconButton,
  Input,
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
  Textarea,
} from '../../ui/index.ts'
import { assertModuleAttrs } from '../../wiki/format/moduleAttrs.ts'
import { replaceFieldText } from '../replaceFieldText.ts'
import { ModuleDragHandle } from './ModuleToolbar.tsx'
import { assertModuleHtml, compileModuleCode } from './moduleDocument.ts'
import { SAMPLE_HTML_MODULE, SAMPLE_REACT_MODULE } from './sampleModules.ts'

/**
 * Edits a module's title, format and code, and hands each accepted change to the node through
 * `onChange`. Title and code also have a local text, which `useFieldText` keeps in step with the
 * node. Typed code, a paste that switches the format and the example all pass through
 * `updateModuleSource`, which checks them before anything is stored. The show button checks the
 * whole module again, compiles it if it is React code, and calls `onShow` only when nothing has
 * thrown.
 */
const FORMAT_NAMES: Record<ModuleFormat, string> = { react: 'React / JSX / TSX', html: 'HTML / JavaScript' }

export interface ModuleCodeCardProps {
  attrs: ModuleAttrs
  isSelected: boolean
  /**
   * Gets only the attributes that change.
   */
  onChange(change: Partial<ModuleAttrs>): void
  /** Called once the module has passed its checks. */
  onShow(): void
  onDelete(): void
}

export function ModuleCodeCard({ attrs, isSelected, onChange, onShow, onDelete }: ModuleCodeCardProps) {
  const { t } = useTranslation('editor')
  const { format } = attrs
  const { field: titleField, text: title, setText: setTitle } = useFieldText<HTMLInputElement>(attrs.title)
  // The format decides which attribute holds the source, so choosing another format makes the code
  // field follow another attribute.
  const codeInNode = attrs[sourceKey(format)]
  const { field: codeField, text: source, setText: setSource } = useFieldText<HTMLTextAreaElement>(codeInNode)
  const [isPreparing, setIsPreparing] = useState(false)
  const [error, setError] = useState('')

  // Stores a new source, or refuses it as a whole: after a failed check neither the field nor the
  // node changes, and React puts the former text back into the field. Format and source go out in
  // one change, so that the node never has the new format without its code.
  function updateModuleSource(next: string, nextFormat = format): void {
    const change = { format: nextFormat, [sourceKey(nextFormat)]: next }
    try {
      assertModuleAttrs(change)
    } catch (failure) {
      setError(errorMessageOr(failure, t('module.invalidCode')))
      return
    }
    // The field takes the text at once. When the same text arrives from the node, the two are
    // equal and the caret is left alone.
    setSource(next)
    setError('')
    onChange(change)
  }

  async function showModule(): Promise<void> {
    // Locks the code, the format and the example button while the compiler is awaited, so that the
    // source under test cannot change meanwhile.
    setIsPreparing(true)
    setError('')
    try {
      // Typing checks only the changed source. Here all attributes are checked, also the title,
      // which went into the node without a check.
      assertModuleAttrs(attrs)
      // The compiled result is dropped, as only a failure matters here. Without `await`, a
      // rejection would miss the `catch` and the module would be shown regardless.
      if (format === 'react') await compileModuleCode(source)
      else assertModuleHtml(source)
      onShow()
    } catch (failure) {
      setError(errorMessageOr(failure, t('module.invalidCode')))
    } finally {
      // Runs after a failure too, so that the user can correct the code.
      setIsPreparing(false)
    }
  }

  /** Code that replaces the whole source also decides the format. */
  function detectPastedFormat(event: ClipboardEvent<HTMLTextAreaElement>): void {
    const { selectionStart, selectionEnd, value } = event.currentTarget
    const pasted = event.clipboardData.getData('text/plain')
    // The selection must reach from 0 to the end of the text, which is also true of an empty
    // field. Any other paste, and one without plain text, is left to the browser.
    if (selectionStart > 0 || selectionEnd < value.length || pasted === '') return
    // The first character that is not white space decides: `<!doctype html>` counts as HTML,
    // `export default` as React. A bare JSX element also begins with `<` and so counts as HTML.
    const pastedFormat = pasted.trimStart().startsWith('<') ? 'html' : 'react'
    // The ordinary paste is enough here, as its change event leads to `updateModuleSource` with
    // the current format.
    if (pastedFormat === format) return
    // Otherwise the browser would insert the text as well, and its change event would store it
    // under the old format.
    event.preventDefault()
    // An ordinary paste into the field has its line ends changed in the same way.
    updateModuleSource(pasted.replace(/\r\n?/g, '\n'), pastedFormat)
  }

  return (
    <div
      className={cn(
        'flex flex-col gap-2.5 rounded-menu border border-line-2 bg-paper p-3 font-sans text-ui',
        isSelected && 'border-primary ring-3 ring-accent-soft',
      )}
    >
      <div className="flex items-center gap-1.5">
        <ModuleDragHandle />
        <Input
          ref={titleField}
          aria-label={t('module.titleLabel')}
          maxLength={MODULE_TITLE_MAX}
          value={title}
          onValueChange={(next) => {
            // The field must show the key before the node's title comes back, or the caret would
            // jump.
            setTitle(next)
            onChange({ title: next })
          }}
          className="border-transparent px-1.5 font-semibold"
        />
        <IconButton size="sm" label={t('module.delete')} onClick={onDelete}>
          <Trash2 />
        </IconButton>
      </div>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1.5">
        <Select
          items={FORMAT_NAMES}
          value={format}
          disabled={isPreparing}
          onValueChange={(next) => next && onChange({ format: next })}
        >
          <SelectTrigger aria-label={t('module.codeFormat')} className="h-7 w-40 max-w-full text-small">
            <SelectValue />
          </SelectTrigger>
          <SelectContent>
            {Object.entries(FORMAT_NAMES).map(([value, name]) => (
              <SelectItem key={value} value={value}>
                {name}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
        <span className="text-ink-3 text-small">{t('module.pasteHint')}</span>
      </div>
      <Textarea
        ref={codeField}
        aria-label={t('module.code')}
        placeholder={t(format === 'react' ? 'module.componentPlaceholder' : 'module.htmlPlaceholder')}
        spellCheck={false}
        disabled={isPreparing}
        value={source}
        onChange={(event) => updateModuleSource(event.currentTarget.value)}
        onPaste={detectPastedFormat}
        className="field-sizing-fixed min-h-52 resize-y py-2 font-mono text-small"
      />
      {error && (
        <div role="alert" className="wrap-anywhere text-destructive text-small">
          {error}
        </div>
      )}
      <div className="flex flex-wrap justify-end gap-2">
        <Button
          variant="ghost"
          size="sm"
          disabled={isPreparing}
          onClick={() => updateModuleSource(format === 'react' ? SAMPLE_REACT_MODULE : SAMPLE_HTML_MODULE)}
        >
          {t('module.fillExample')}
        </Button>
        <Button size="sm" busy={isPreparing} disabled={source.trim() === ''} onClick={showModule}>
          {t(isPreparing ? 'module.preparing' : 'module.show')}
        </Button>
      </div>
    </div>
  )
}

/**
 * Returns a field's own text, which follows the node's only when that changes. The node's text arrives a moment after
 * the key, and a field bound straight to it would throw the caret to the end and break a composition.
 */
function useFieldText<Field extends HTMLInputElement | HTMLTextAreaElement>(inNode: string) {
  // The caller must attach this ref to the input element, or changes from the node reach it only
  // through React's state.
  const field = useRef<Field>(null)
  const [text, setText] = useState(inNode)
  useLayoutEffect(() => {
    // A tool's change is shown here, before React sets it and leaves the caret at the end of the text.
    if (field.current && field.current.value !== inNode) replaceFieldText(field.current, inNode)
    // Needed even when the field already shows the node's text: if the state kept the older text,
    // the next render would write that back into the field.
    setText(inNode)
  }, [inNode])
  return { field, text, setText }
}

/*
 * Shows what the next question is about as a row of chips: first the whole document, if there is
 * one, then the contexts in their given order. A context with a fileId is drawn as a document with
 * the icon of its kind, and one without as a passage of text. The component keeps no state and
 * leaves opening and removing to its parent.
 */
import { FileText, X } from 'lucide-react'
import { useText } from '../../common/texts'
import type { Classify } from '../../common/types'
import { IconButton, KindIcon } from '../../kit'
import type { ChatContext, ChatDocument } from '../types'
import css from './input.module.css'

interface ContextChipsProps {
  contexts: readonly ChatContext[]
  /** The document beside the panel, when the question is about all of it. */
  wholeDocument?: ChatDocument
  /**
   * Locks only the remove buttons; the chip of the whole document can still be clicked.
   */
  disabled: boolean
  onOpenDocument(): void
  /**
   * Gets the whole context, because a passage has no fileId and must be found by its id.
   */
  onRemove(context: ChatContext): void
}

/** The attachments of the next question. */
export function ContextChips(props: ContextChipsProps) {
  const { contexts, wholeDocument, disabled, onOpenDocument, onRemove } = props
  const t = useText()
  if (!contexts.length && !wholeDocument) return null
  return (
    <div className={css.chips}>
      {wholeDocument && (
        <button type="button" className={css.chip} title={nameOf(wholeDocument)} onClick={onOpenDocument}>
          <KindIcon kind={wholeDocument.classify} size={14} />
          <span>{nameOf(wholeDocument)}</span>
        </button>
      )}
      {contexts.map((context) => {
        const name = nameOf(context)
        // The key is the fileId, or the id of a passage, so the same document must not occur twice
        // in the contexts.
        return (
          <span key={context.fileId ?? context.id} className={css.chip} title={context.text || name}>
            {context.fileId ? (
              <KindIcon kind={context.classify as Classify} size={14} />
            ) : (
              <FileText size={14} />
            )}
            <span>{name}</span>
            {context.fileId && context.isOnOtherComputer === true && (
              <small>{t('sivu5153', '已不再附加')}</small>
            )}
            <IconButton
              size={16}
              label={context.fileId ? t('sivu92', '删除文档') : t('sivu18', '删除')}
              disabled={disabled}
              onClick={() => onRemove(context)}
            >
              <X size={12} />
            </IconButton>
          </span>
        )
      })}
    </div>
  )
}

/** A passage without a name is shown by its text. */
const nameOf = (context: ChatContext | ChatDocument): string =>
  context.name || ('text' in context && context.text) || context.fileId || ''

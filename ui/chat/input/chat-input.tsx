/*
 * Renders the input of a chat and passes what the user does on to one ConversationSession, which
 * holds the question and its attachments. While a question is sent or an answer streams, the
 * controls are disabled, drops are refused and the stop button replaces the send button.
 * QuestionField wraps the text area: it reports each edit to the session and decides when the
 * field takes the focus.
 */
import { ActionIcon } from '@mantine/core'
import { ArrowUp, Square } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ClipboardEvent, type KeyboardEvent, useEffect, useRef } from 'react'
import { customEvents, useBusEvent } from '../../common/events'
import { useStores } from '../../common/inject'
import { ServiceMenu } from '../../common/service-selector/service-menu'
import { useText } from '../../common/texts'
import { useDropTarget } from '../../kit'
import { getWorkspaceFileIdFromDataTransfer, hasWorkspaceFileDragData } from '../../library'
import { attachOutsideFiles } from '../files/attach'
import { openDocument } from '../files/open-context'
import type { ConversationSession } from '../session'
import { ContextChips } from './context-chips'
import { ContextPicker } from './context-picker'
import css from './input.module.css'
import { ModeMenu } from './mode-menu'
import { pastedImages, readClipboardImages } from './pasted-images'
import { RetrievalButton } from './retrieval-button'

/** The input for a question, with its attachments and the choice of the service. */
export const ChatInput = observer(({ session }: { session: ConversationSession }) => {
  const t = useText()
  const { dataStore } = useStores()
  // An observer renders again when something it has read changes, so inputMessage is read in
  // QuestionField and not here.
  const { canSend, choice, contexts, file } = session
  const isBusy = session.isSending || session.isStreaming
  // Errors of single files are caught and shown inside attachOutsideFiles, so the drop handler
  // need not wait for the promise.
  const attach = (files: File[]) => attachOutsideFiles(files, session)

  // During a drag the browser reveals only the types of the data, so accepts judges by them. The
  // id and the files are read on the drop.
  const { isOver, dropProps } = useDropTarget({
    accepts: (types) => !isBusy && (types.includes('Files') || hasWorkspaceFileDragData({ types })),
    onDrop(data) {
      const fileId = getWorkspaceFileIdFromDataTransfer(data)
      // An id that the library doesn't know is treated like none: the files of the drop are
      // attached, if it has some.
      const dropped = fileId ? dataStore.getFileData(fileId) : undefined
      if (dropped) session.addFileToContext(dropped)
      else if (data.files.length) attach([...data.files])
    },
  })
  const paste = async (event: ClipboardEvent) => {
    const images = pastedImages(event.clipboardData)
    // This must happen before the first await, or the browser would already have done its own
    // paste. Without images in the event, the default stays and text is pasted as usual.
    if (images.length) event.preventDefault()
    // The clipboard is read separately only when the event holds no image. An empty result
    // attaches nothing.
    await attach(images.length ? images : await readClipboardImages())
  }

  return (
    <div className={css.input} data-over={isOver || undefined} {...dropProps}>
      <ContextChips
        contexts={contexts}
        wholeDocument={session.fileScopeKind === 'full_document' ? file : undefined}
        disabled={isBusy}
        onOpenDocument={() => file && openDocument(file)}
        onRemove={({ fileId, id }) => (fileId ? session.removeFile(fileId) : session.removeContext(`${id}`))}
      />
      <QuestionField
        session={session}
        disabled={isBusy}
        onPaste={paste}
        onSend={() => canSend && session.sendMessage()}
      />
      <div className={css.foot}>
        <ContextPicker
          attachedIds={new Set(contexts.flatMap(({ fileId }) => fileId ?? []))}
          disabled={isBusy}
          onAdd={(one) => session.addFileToContext(one)}
          onRemove={session.removeFile}
          onClose={session.focusInput}
        />
        <RetrievalButton choice={choice} disabled={isBusy} />
        <span className={css.grow} />
        <ModeMenu
          mode={choice.mode}
          disabled={isBusy}
          onSelect={(mode) => {
            choice.setMode(mode)
            session.focusInput()
          }}
        />
        {choice.isLoaded && (
          <ServiceMenu
            services={choice.usable}
            serviceId={choice.serviceId}
            modelId={choice.modelId}
            disabled={isBusy}
            onSelect={(serviceId, modelId) => {
              choice.choose(serviceId, modelId)
              session.focusInput()
            }}
            onConfigure={choice.openAgentServiceSettings}
            onOpen={() => choice.load()}
          />
        )}
        {isBusy ? (
          <ActionIcon
            variant="filled"
            aria-label={t('sivu1508', '停止')}
            // This button replaces the send button, so the second click of a double click must not stop the answer.
            onClick={({ detail }) => detail < 2 && session.stopStreaming()}
          >
            <Square size={12} fill="currentColor" />
          </ActionIcon>
        ) : (
          <ActionIcon
            variant="filled"
            aria-label={t('sivu2344', '发送')}
            disabled={!canSend}
            onClick={() => session.sendMessage()}
          >
            <ArrowUp size={16} />
          </ActionIcon>
        )}
      </div>
    </div>
  )
})

interface QuestionFieldProps {
  session: ConversationSession
  disabled: boolean
  onPaste(event: ClipboardEvent): void
  /**
   * Called on Enter even when nothing can be sent; the parent checks canSend.
   */
  onSend(): void
}

/** A component of its own, so that typing renders nothing else. */
const QuestionField = observer(({ session, disabled, onPaste, onSend }: QuestionFieldProps) => {
  // editInput is called without the session in front, so it has to be bound to it.
  const { inputMessage, focusRequests, editInput } = session
  const t = useText()
  const field = useRef<HTMLTextAreaElement>(null)
  // The user wants to ask about a passage. The panel may still be opening, and a hidden field cannot get the focus.
  useBusEvent(customEvents.addContext, () => requestAnimationFrame(() => field.current?.focus()))
  // Runs on mounting and whenever focusRequests changes. Zero means that nobody has asked, so a
  // new field doesn't take the focus by itself.
  useEffect(() => {
    if (!focusRequests) return
    // A menu that closes first returns the focus to its button.
    const frame = requestAnimationFrame(() => field.current?.focus())
    // A newer request or the removal of the field cancels the pending frame.
    return () => cancelAnimationFrame(frame)
  }, [focusRequests])
  // Holds the value of the previous run. It starts with the current one, so mounting doesn't look
  // like the end of an answer.
  const wasDisabled = useRef(disabled)
  // The field is disabled while an answer is written. Afterwards it gets the focus back, unless the user has focused
  // something else.
  useEffect(() => {
    const { activeElement } = document
    // The parent of the text area is the outer element of ChatInput, so the focus on its stop
    // button or a chip counts as free too. An extra wrapper around the text area would narrow
    // this.
    const isFree = activeElement === document.body || field.current?.parentElement?.contains(activeElement)
    if (wasDisabled.current && !disabled && isFree) field.current?.focus()
    // Comes last, because the condition above needs the old value.
    wasDisabled.current = disabled
  }, [disabled])

  const press = (event: KeyboardEvent) => {
    // Enter also confirms a word of an input method.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    // Keeps the line break out of the text even if nothing is sent. Shift+Enter has returned above
    // and breaks the line as usual.
    event.preventDefault()
    onSend()
  }
  return (
    <textarea
      ref={field}
      aria-label={t('sivu33', '输入你的问题...')}
      placeholder={t('sivu33', '输入你的问题...')}
      value={inputMessage}
      disabled={disabled}
      onChange={({ currentTarget: { value: text, selectionEnd: end }, nativeEvent }) => {
        // The native event tells how the text was changed. Typing "b" after "a" passes on the text
        // "ab", the end 2, the inputType "insertText" and the data "b".
        const { inputType, data } = nativeEvent as InputEvent
        editInput({ text, end, inputType, data })
      }}
      onKeyDown={press}
      onPaste={onPaste}
    />
  )
})

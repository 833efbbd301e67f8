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

/** Where a question is written, with what it is about and who shall answer it. */
export const ChatInput = observer(({ session }: { session: ConversationSession }) => {
  const t = useText()
  const { dataStore } = useStores()
  const { canSend, choice, contexts, file } = session
  const isBusy = session.isSending || session.isStreaming
  const attach = (files: File[]) => attachOutsideFiles(files, session)

  const { isOver, dropProps } = useDropTarget({
    accepts: (types) => !isBusy && (types.includes('Files') || hasWorkspaceFileDragData({ types })),
    onDrop(data) {
      const fileId = getWorkspaceFileIdFromDataTransfer(data)
      const dropped = fileId ? dataStore.getFileData(fileId) : undefined
      if (dropped) session.addFileToContext(dropped)
      else if (data.files.length) attach([...data.files])
    },
  })
  const paste = async (event: ClipboardEvent) => {
    const images = pastedImages(event.clipboardData)
    if (images.length) event.preventDefault()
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
          onClose={session.startWriting}
        />
        <RetrievalButton choice={choice} disabled={isBusy} />
        <span className={css.grow} />
        <ModeMenu
          mode={choice.mode}
          disabled={isBusy}
          onSelect={(mode) => {
            choice.setMode(mode)
            session.startWriting()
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
              session.startWriting()
            }}
            onConfigure={choice.openAgentServiceSettings}
            onOpen={() => choice.load()}
          />
        )}
        {isBusy ? (
          <ActionIcon
            variant="filled"
            aria-label={t('sivu1508', '停止')}
            // It stands where the question was sent: the second half of a double click is not meant for it.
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
  onSend(): void
}

/** Nothing else is drawn anew with each key. */
const QuestionField = observer(({ session, disabled, onPaste, onSend }: QuestionFieldProps) => {
  const { inputMessage, writingStarts, setInputMessage } = session
  const t = useText()
  const field = useRef<HTMLTextAreaElement>(null)
  // A passage is handed over to be asked about. The panel may only now be opening; one out of sight takes no focus.
  useBusEvent(customEvents.addContext, () => requestAnimationFrame(() => field.current?.focus()))
  useEffect(() => {
    if (!writingStarts) return
    // A menu that closes gives the focus back to its button first.
    const frame = requestAnimationFrame(() => field.current?.focus())
    return () => cancelAnimationFrame(frame)
  }, [writingStarts])
  const wasDisabled = useRef(disabled)
  // Nobody can write here while an answer comes. After it, the next keys are for the next question, unless the user
  // has turned to something else.
  useEffect(() => {
    const { activeElement } = document
    const isFree = activeElement === document.body || field.current?.parentElement?.contains(activeElement)
    if (wasDisabled.current && !disabled && isFree) field.current?.focus()
    wasDisabled.current = disabled
  }, [disabled])

  const press = (event: KeyboardEvent) => {
    // Enter also ends a word of an input method.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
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
      onChange={(event) => setInputMessage(event.currentTarget.value)}
      onKeyDown={press}
      onPaste={onPaste}
    />
  )
})

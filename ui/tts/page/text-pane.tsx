/*
 * Lets the user type a text, choose a local file, drop a library document or clear everything. The
 * last three go through `replaceText`, which asks first if edited paragraphs would be lost, and
 * then leave the work to the speech store. The store's `isDubbing` decides between the paragraph
 * list and the editor, and its `importing` message puts a loading notice into the pane.
 */
import { Button, FileButton, Loader, Switch } from '@mantine/core'
import { Eraser, FileUp } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useRef } from 'react'
import { useText } from '../../common/texts'
import { confirm, Delayed, useDropTarget } from '../../kit'
import { getWorkspaceFileIdFromDataTransfer, hasWorkspaceFileDragData } from '../../library'
import { ParagraphList } from '../dubbing/paragraph-list'
import { SearchBar } from '../editor/search-bar'
import { TextEditor } from '../editor/text-editor'
import { TEXT_FILE_TYPES } from '../import/local-file'
import type { SpeechStore } from '../speech-store'
import css from './text-pane.module.css'

/** The pane in which the text is written or imported, as one text or as paragraphs. */
export const TextPane = observer(function TextPane({ speech }: { speech: SpeechStore }) {
  const t = useText()
  const resetPicker = useRef<() => void>(null)
  const { document, search, dubbing, speakers, isDubbing, importing } = speech
  /** Undo brings back a replaced text, but not the paragraphs of a dialogue. */
  const replaceText = async (replace: () => unknown) => {
    // The conditions are tried in order, so the dialog opens only in dubbing mode and only after
    // an edit. A plain text is replaced without a question.
    const isWanted =
      !isDubbing ||
      !dubbing.isEdited ||
      (await confirm({
        title: t('sivu5565', '放弃修改过的段落？'),
        text: t('sivu2336', '此操作无法撤销。'),
        action: t('sivu5454', '放弃'),
      }))
    // The callback runs without a receiver. Passing `speech.clearText` directly works because the
    // store binds its methods with `autoBind`.
    if (isWanted) replace()
  }
  // `onDrop` is kept out of the spread props because it has to run in the capture phase. Spread
  // with the others, it would come after the editor's own handling.
  const {
    isOver,
    dropProps: { onDrop, ...dragProps },
  } = useDropTarget({
    // Browsers reveal only the types of the data during a drag, so the id can't be read before the
    // drop.
    accepts: (types) => hasWorkspaceFileDragData({ types }),
    onDrop(data) {
      const fileId = getWorkspaceFileIdFromDataTransfer(data)
      if (fileId) void replaceText(() => speech.importLibraryFile(fileId))
    },
  })
  return (
    <div
      className={css.pane}
      data-over={isOver || undefined}
      {...dragProps}
      // The capture phase comes before the editor, which would insert the document's id.
      onDropCapture={(event) => {
        onDrop(event)
        event.preventDefault()
        // Keeps the event from going down to the editor. It would also never reach a bubbling
        // handler of this element, which is why `onDrop` is called by hand above.
        event.stopPropagation()
      }}
    >
      <div className={css.bar}>
        <Switch
          label={t('sivu1274', '配音模式')}
          checked={isDubbing}
          mr="auto"
          onChange={(event) => speech.switchMode(event.currentTarget.checked)}
        />
        <FileButton
          accept={TEXT_FILE_TYPES}
          resetRef={resetPicker}
          onChange={(file) => {
            // The reset need not wait for the import, since a `File` stays readable after its
            // input is emptied.
            if (file) void replaceText(() => speech.importLocalFile(file))
            resetPicker.current?.() // Without a reset the same file could not be chosen again.
          }}
        >
          {(props) => (
            <Button variant="subtle" size="compact-sm" leftSection={<FileUp size={16} />} {...props}>
              {t('sivu1276', '选择文件')}
            </Button>
          )}
        </FileButton>
        <Button
          variant="subtle"
          size="compact-sm"
          mr={-8}
          leftSection={<Eraser size={16} />}
          onClick={() => replaceText(speech.clearText)}
        >
          {t('sivu1277', '清空文本')}
        </Button>
      </div>
      {isDubbing ? (
        <ParagraphList dubbing={dubbing} speakerKeys={speakers.keys} />
      ) : (
        <TextEditor document={document} search={search} />
      )}
      {search.isOpen && <SearchBar search={search} />}
      {importing && (
        <div className={css.importing} role="status">
          <Delayed>
            <Loader size="sm" />
            <p>{t(...importing)}</p>
            <small>{t('sivu1678', '文件导入完成后，会自动填充到配音编辑区。')}</small>
          </Delayed>
        </div>
      )}
    </div>
  )
})

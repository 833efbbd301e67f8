/*
 * Renders a control whose popup loads the book's chapters before it shows the panel for
 * translating them. The panel identifies chapters by id and gets the stored translations and
 * parameters from the same `BookTranslation` to which its actions are passed back.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { toError } from '../../../../base/values'
import type { LibraryFileRecord } from '../../../common/types'
import { LoadFailure, LoadingLines } from '../../../kit'
import { TranslatePanel, TranslationControl } from '../../../translation'
import css from '../epub-reader.module.css'
import type { BookTranslation } from './book-translation'

interface TranslateProps {
  translation: BookTranslation
  file: LibraryFileRecord
}

export const TranslateButton = (props: TranslateProps) => (
  <TranslationControl run={props.translation.run}>
    {(close) => <Panel {...props} close={close} />}
  </TranslationControl>
)

/** The panel needs all chapters to distinguish a complete translation from one that can be continued. */
const Panel = observer(({ translation, file, close }: TranslateProps & { close(): void }) => {
  const [chapterIds, setChapterIds] = useState<string[]>()
  const [error, setError] = useState<Error>()
  // A failure sets `error`, which runs this effect again, and the early return then prevents an
  // endless series of loads. Retrying clears `error`, and that change starts the next load.
  useEffect(() => {
    if (error) return
    translation.loadBookData().then(
      (chapters) => setChapterIds(chapters.map(({ id }) => id)),
      (cause) => setError(toError(cause)),
    )
  }, [translation, error])

  // An empty list is truthy, so a book without chapters gets the panel and not endless loading
  // lines.
  if (!chapterIds) {
    return (
      <div className={css.panelState}>
        {error ? <LoadFailure error={error} onRetry={() => setError(undefined)} /> : <LoadingLines />}
      </div>
    )
  }
  return (
    <TranslatePanel
      curFile={file}
      unitIds={chapterIds}
      translateContents={translation.stored.contents}
      translateParams={translation.params}
      startTranslate={(params) => {
        close()
        void translation.translateChapters(params)
      }}
      switchView={(mode, params) => {
        // Choosing the original leaves the panel open, while the other modes close it to uncover
        // the book.
        if (mode !== 'original') close()
        translation.switchView(mode, params)
      }}
      exportFile={translation.exportTranslatedEpub}
      deleteTranslateContents={({ deletedKeys }) => void translation.stored.delete(deletedKeys)}
    />
  )
})

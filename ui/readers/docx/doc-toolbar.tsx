/*
 * Builds the bar above a drawn Word file: its name at the start, translation and export at the
 * end. The controls appear once there is an `OpenDocx`, and they hold almost no state of their
 * own. They read its observable fields and pass each action back to it, so that the bar follows
 * the document as it loads and changes.
 */
import { FileDown } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { IconButton, titleWhenCut } from '../../kit'
import { useFileRecord } from '../../navigation'
import { TranslatePanel, TranslationControl } from '../../translation'
import { ReaderBar } from '../reader-bar'
import css from './doc-reader.module.css'
import type { OpenDocx } from './open-docx'

export const DocToolbar = observer(({ file, docx }: { file: LibraryFileRecord; docx?: OpenDocx }) => {
  // The record found by id goes before the one passed in. The export gets the same name that the
  // bar shows.
  const { name } = useFileRecord(file.fileId) ?? file
  return (
    <ReaderBar
      start={
        <span className={css.name} {...titleWhenCut}>
          {name}
        </span>
      }
      end={
        docx && (
          <>
            <TranslationControl run={docx.run} disabled={!docx.paragraphs.length}>
              {(close) => <DocTranslatePanel docx={docx} close={close} />}
            </TranslationControl>
            <ExportButton docx={docx} name={name} />
          </>
        )
      }
    />
  )
})

/**
 * Connects the general translation panel to this document. Paragraphs with the same text share an
 * id, so such a text is one unit here, however often it occurs.
 */
const DocTranslatePanel = observer(({ docx, close }: { docx: OpenDocx; close(): void }) => (
  <TranslatePanel
    curFile={docx.file}
    unitIds={docx.paragraphs.map(({ id }) => id)}
    translateContents={docx.translations.contents}
    translateParams={docx.translateParams}
    startTranslate={(params) => {
      // The panel closes at once and the translation runs on without it.
      close()
      void docx.startTranslate(params)
    }}
    switchView={(mode, params) => {
      // Going back to the original leaves the panel open, and the other modes close it to show the
      // result.
      if (mode !== 'original') close()
      docx.switchView(mode, params)
    }}
    deleteTranslateContents={({ translateId, deletedKeys }) =>
      docx.deleteTranslation(translateId, deletedKeys)
    }
  />
))

/**
 * Export needs the status "shown", so the button is disabled during loading and after a failure.
 * The local flag covers only the time that the export itself takes.
 */
const ExportButton = observer(({ docx, name }: { docx: OpenDocx; name: string }) => {
  const t = useText()
  const [isExporting, setExporting] = useState(false)
  const exportFile = async () => {
    setExporting(true)
    await docx.exportDocDocument(name)
    setExporting(false)
  }
  return (
    <IconButton
      label={t('sivu222', '导出')}
      disabled={docx.status !== 'shown'}
      loading={isExporting}
      onClick={exportFile}
    >
      <FileDown size={16} />
    </IconButton>
  )
})

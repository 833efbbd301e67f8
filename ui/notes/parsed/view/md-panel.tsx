/*
 * Lays out one converted document: a bar of actions, a switch of reading modes once translation
 * parameters exist, and the items below. The single `ParsedDocument` that the panel opens is the
 * state which the bar, the translation popup and the content share. They are MobX observers, so
 * each redraws when something it has read changes. Actions either call that object or pass it to
 * the sharing functions. The conversion's folder goes down by context, which lets pictures deep in
 * the Markdown resolve their relative paths.
 */
import { EmptyState } from '@mantine/core'
import { Copy, FileDown, FileText } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { useStores } from '../../../common/inject'
import { parsePathsOf } from '../../../common/parse-result'
import { useText } from '../../../common/texts'
import type { LibraryFileRecord } from '../../../common/types'
import { IconButton, LoadFailure, LoadingLines, titleWhenCut } from '../../../kit'
import {
  confirmTranslatingAgain,
  ReadingModeTabsComponent,
  TranslatePanel,
  TranslationControl,
} from '../../../translation'
import { isPageNumber } from '../model/parse-item'
import { openParsedDocument } from '../open-documents'
import type { ParsedDocument } from '../parsed-document'
import { copyDocument, exportOriginal, exportTranslation } from '../sharing'
import { ItemList } from './item-list'
import { ResultFolder } from './markdown-components'
import css from './md-panel.module.css'

/** Shows one document for as long as it is mounted. */
export const MDPanel = observer(({ file }: { file: LibraryFileRecord }) => {
  const stores = useStores()
  // Old records have no workspace, and a translation may end when another workspace is current.
  const [workspaceId] = useState(file.workspaceId ?? stores.workspaceStore.curWorkspace?.workspaceId)
  // State keeps the first result, so a new render does not open the document again. Later versions
  // of the record reach it only through `setFile` in the effect below.
  const [document] = useState(() => openParsedDocument(stores, { ...file, workspaceId }))
  // The kept workspace replaces that of the record here too, so an update can't move the document
  // to another one. `void` makes the effect return nothing, because React would take a returned
  // value for a cleanup function.
  useEffect(() => void document.setFile({ ...file, workspaceId }), [document, file, workspaceId])
  const { translations } = document
  const { extractedPath } = parsePathsOf(file)
  // Without an extracted path the folder stays empty, and `MarkdownImage` then treats no address
  // as a local file.
  const folder = extractedPath && stores.workspaceStore.getFullPath(workspaceId ?? '', extractedPath)
  return (
    <div className={css.panel}>
      <Toolbar document={document} file={file} />
      <div className={css.body}>
        {translations.translateParams && (
          <ReadingModeTabsComponent
            currentMode={translations.viewMode}
            onModeChange={(mode) => translations.setViewMode(mode)}
          />
        )}
        <ResultFolder value={folder}>
          <Content document={document} />
        </ResultFolder>
      </div>
    </div>
  )
})

const Toolbar = observer(({ document, file }: { document: ParsedDocument; file: LibraryFileRecord }) => {
  const t = useText()
  const { translations } = document
  // Copying and exporting depend on the number of items, whereas translating waits until the
  // content has the status 'shown'.
  const isEmpty = !document.items.length
  return (
    <div className={css.bar}>
      <span className={css.name} {...titleWhenCut}>
        {file.name}
      </span>
      <TranslationControl run={translations.run} disabled={document.content.status !== 'shown'}>
        {(close) => <Translations document={document} file={file} onClose={close} />}
      </TranslationControl>
      <IconButton label={t('sivu619', '复制文本')} disabled={isEmpty} onClick={() => copyDocument(document)}>
        <Copy size={16} />
      </IconButton>
      <IconButton label={t('sivu713', '导出MD')} disabled={isEmpty} onClick={() => exportOriginal(document)}>
        <FileDown size={16} />
      </IconButton>
    </div>
  )
})

interface TranslationsProps {
  document: ParsedDocument
  file: LibraryFileRecord
  onClose(): void
}

const Translations = observer(({ document, file, onClose }: TranslationsProps) => {
  const { translations } = document
  return (
    <TranslatePanel
      from="md"
      curFile={file}
      translateContents={translations.translateContents}
      translateParams={translations.translateParams}
      startTranslate={async (params) => {
        // Any record for this translation means that a new run needs the user's consent. A refusal
        // returns before `onClose`, so the popup stays open.
        const isTranslated = translations.recordsOf(params.translateId).size > 0
        if (isTranslated && !(await confirmTranslatingAgain())) return
        onClose()
        // Not awaited, so the promise that the panel gets settles without waiting for the
        // translation to end.
        void translations.startTranslate(params)
      }}
      switchView={(mode, params) => {
        onClose()
        translations.switchView(mode, params)
      }}
      exportFile={(translateId, mode = 'bilingual') => exportTranslation(document, translateId, mode)}
      deleteTranslateContents={({ translateId }) => translations.delete(translateId)}
    />
  )
})

const Content = observer(({ document }: { document: ParsedDocument }) => {
  const t = useText()
  const { content } = document
  if (content.status === 'loading') return <LoadingLines />
  if (content.status === 'failed')
    return <LoadFailure title={t('sivu1389', '无法显示内容')} error={content.error} onRetry={document.load} />
  // `every` is also true for an empty list, so a document without items and one with nothing but
  // page numbers both end here.
  if (content.items.every(isPageNumber))
    return <EmptyState className={css.empty} icon={<FileText size={32} />} title={t('sivu292', '暂无内容')} />
  // When the first item changes, the new key makes React build the list afresh, so no state of the
  // former list is carried over.
  return <ItemList key={content.items[0]?.uuid} document={document} items={content.items} />
})

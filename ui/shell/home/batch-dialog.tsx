/*
 * Builds the forms for batch work and hands them to BatchTaskPanel, which supplies each one with
 * the file count and a submit callback. Translation is on offer in every case, while the other two
 * forms depend on what pluginStore holds at the time of drawing. The remaining props pass through
 * unchanged.
 */
import { observer } from 'mobx-react-lite'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { BatchTranscriptForm } from '../../media/transcription/batch-form'
import { collectPdfParsePluginOptions, collectPluginServiceOptions, isAsrPluginService } from '../../plugins'
import { type BatchForm, BatchTaskPanel, type BatchTaskPanelProps } from '../../tasks'
import { MineruPanel, PdfTranslatePanel } from '../../translation'

/** The batch dialog with the forms that the readers use for one document. */
export const BatchDialog = observer(function BatchDialog(props: Omit<BatchTaskPanelProps, 'forms'>) {
  const t = useText()
  const { pluginStore, workspaceStore } = useStores()
  // With three files chosen the button's label carries the count 3. With none the label is
  // undefined and submitting is disabled.
  const translate: BatchForm = ({ fileCount: count, submit }) => (
    <PdfTranslatePanel
      onlyTranslate
      isFlush
      submitLabel={count ? t('sivu2187', '开始翻译 {{count}} 个文件', { count }) : undefined}
      extraSubmitDisabled={!count}
      startTranslate={submit}
    />
  )
  const toMd: BatchForm = ({ fileCount, submit }) => (
    <MineruPanel isFlush extraSubmitDisabled={!fileCount} startParse={submit} />
  )
  const transcript: BatchForm = ({ fileCount, submit }) => (
    <BatchTranscriptForm fileCount={fileCount} submit={submit} />
  )
  // A kind without a matching plugin keeps its key but has the value undefined.
  const forms = {
    translate,
    toMd: collectPdfParsePluginOptions(pluginStore).length ? toMd : undefined,
    transcript: collectPluginServiceOptions({ pluginStore, matcher: isAsrPluginService }).length
      ? transcript
      : undefined,
  }
  // A change of the workspace resets the dialog, since its folder filter belongs to one workspace.
  return <BatchTaskPanel key={workspaceStore.curWorkspace?.workspaceId} forms={forms} {...props} />
})

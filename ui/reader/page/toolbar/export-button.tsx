/*
 * Exports the open PDF on a press and reports the outcome as a toast, with the button in its
 * loading state meanwhile.
 */
import { FileDown } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { describeError } from '../../../common/errors/describe-error'
import { storeMessage, useText } from '../../../common/texts'
import { toast } from '../../../kit'
import type { ReaderUIProps } from '../../core/reader'
import { saveDrafts } from '../annotations/use-save-on-close'
import { BarButton } from './bar-button'

/** Saves a copy of the PDF with its annotations. */
export const ExportButton = observer(({ reader }: { reader: ReaderUIProps }) => {
  const t = useText()
  const [isExporting, setExporting] = useState(false)
  const exportPdf = async () => {
    setExporting(true)
    // This comes before the export is requested, so that annotations still in draft can be part of
    // the copy.
    saveDrafts(reader.curFile.fileId)
    // A rejected export is caught inside, so the loading state ends after a failure too.
    await reportOutcome(reader.onExportAnnotatedPdf(reader.state.authorName))
    setExporting(false)
  }
  return (
    <BarButton
      label={t('sivu2203', '导出 PDF')}
      disabled={!reader.state.primaryViewStats.pagesCount}
      loading={isExporting}
      onClick={exportPdf}
    >
      <FileDown size={16} />
    </BarButton>
  )
})

async function reportOutcome(exporting: ReturnType<ReaderUIProps['onExportAnnotatedPdf']>) {
  // An empty reason also gets the general text, because `||` is used and not `??`.
  const fail = (reason?: string) =>
    toast.error(storeMessage('sivu6', '导出失败'), reason || storeMessage('sivu2202', '无法生成 PDF。'))
  try {
    // A cancelled export shows no toast at all.
    const { success, canceled, message } = await exporting
    if (success) toast.success(storeMessage('sivu5', '导出成功'))
    else if (!canceled) fail(message)
  } catch (error) {
    console.error('A PDF was not exported:', error)
    fail(describeError(error))
  }
}

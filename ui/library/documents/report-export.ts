import { restoreError } from '../../../base/errors/coded-error'
import type { ExportResult } from '../../../bridge/records'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'

/** Runs an export and shows whether it succeeded, unless the user has cancelled the dialog. Never rejects. */
export async function reportExport(run: () => Promise<ExportResult>, successDetail?: string) {
  try {
    const result = await run()
    const { success, canceled, missing } = result
    if (canceled) return
    if (!success) throw restoreError(result, 'exportFailed')
    if (!missing?.length) toast.success(storeMessage('sivu5', '导出成功'), successDetail)
    else toast.error(storeMessage('sivu2843', '已导出，但未找到以下文件'), missing.join(', '))
  } catch (error) {
    console.error('Export failed:', error)
    toast.error(storeMessage('sivu6', '导出失败'), error)
  }
}

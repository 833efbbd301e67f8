import { messageOf } from '../../../base/values'
import type { ExportResult } from '../../../bridge/records'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'

/** Runs an export and tells the user how it ended; a cancelled dialog needs no word. Never rejects. */
export async function reportExport(run: () => Promise<ExportResult>, successDetail?: string) {
  try {
    const { success, canceled, message, error, missing } = await run()
    if (canceled) return
    if (!success) throw new Error(message || error)
    if (!missing?.length) toast.success(storeMessage('sivu5', '导出成功'), successDetail)
    else toast.error(storeMessage('sivu2843', '已导出，但未找到以下文件'), missing.join(', '))
  } catch (error) {
    console.error('Export failed:', error)
    toast.error(storeMessage('sivu6', '导出失败'), messageOf(error) || storeMessage('sivu7', '未知错误'))
  }
}

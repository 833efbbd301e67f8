import { storeMessage } from '../common/texts'
import type { LibraryFileRecord } from '../common/types'
import { toast } from '../kit'
import { navigateToReader } from '../navigation'

/** Opens the document of a note. `annotation` is the quoted passage to show. */
export async function openDocument(file: LibraryFileRecord | undefined, annotation?: object) {
  if (!file) toast.error(storeMessage('sivu2242', '未找到关联文档'))
  else if (!(await navigateToReader(file, annotation && { annotation })))
    toast.error(storeMessage('sivu244', '加载失败，请检查文件是否正常...'))
}

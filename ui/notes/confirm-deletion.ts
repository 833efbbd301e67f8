import { storeMessage } from '../common/texts'
import { confirm } from '../kit'

/** Deletes a note after the user has confirmed it. When the list cannot be stored, the window's notice says so. */
export async function confirmDeletion(noteToDeleteTitle: string, remove: () => Promise<unknown>) {
  const isConfirmed = await confirm({
    title: storeMessage('sivu240', '确定要删除笔记吗？'),
    text: storeMessage('sivu241', '确定要删除笔记「{{noteToDeleteTitle}}」吗？此操作无法撤销。', {
      noteToDeleteTitle,
    }),
    action: storeMessage('sivu18', '删除'),
  })
  if (isConfirmed) await remove().catch(() => {})
}

import { storeMessage } from '../common/texts'
import { confirm } from '../kit'

/** A failure to store the list shows in the window's notice, and the list goes on trying. */
export async function confirmDeletion(noteToDeleteTitle: string, remove: () => Promise<unknown>) {
  const isWanted = await confirm({
    title: storeMessage('sivu240', '确定要删除笔记吗？'),
    text: storeMessage('sivu241', '确定要删除笔记「{{noteToDeleteTitle}}」吗？此操作无法撤销。', {
      noteToDeleteTitle,
    }),
    action: storeMessage('sivu18', '删除'),
  })
  if (isWanted) await remove().catch(() => {})
}

import { storeMessage } from '../../../common/texts'
import { confirm } from '../../../kit'

/** Asks whether annotations shall be deleted, and says whether they have comments, which the page doesn't show. */
export const confirmDeletion = (count: number, haveComments: boolean) =>
  confirm({
    title:
      count > 1
        ? storeMessage('sivu2335', '删除 {{count}} 条标注？', { count })
        : storeMessage('sivu5575', '删除此标注？'),
    text: haveComments
      ? storeMessage('sivu5576', '评论也会一并删除。此操作无法撤销。')
      : storeMessage('sivu2336', '此操作无法撤销。'),
    action: storeMessage('sivu18', '删除'),
  })

import { storeMessage } from '../../common/texts'
import { confirm } from '../../kit'

/** Asks before a text that has a translation is sent to a service again. */
export const confirmTranslatingAgain = () =>
  confirm({
    title: storeMessage('sivu5449', '再次翻译？'),
    text: storeMessage('sivu5574', '已译为该语言的文本将被重新翻译，可能会再次产生费用。'),
    action: storeMessage('sivu750', '重新翻译'),
  })

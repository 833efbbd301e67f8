/*
 * Parses the Markdown of an answer into rich-text content and hands it over through an event, so
 * nothing here touches an editor. The parser and the event share one try block: when either
 * throws, the user sees a toast and the caller gets no exception.
 */
import { describeError } from '../../common/errors/describe-error'
import { customEvents, eventBus } from '../../common/events'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'
import { parseMarkdownToRichTextFragment } from '../../rich-text'

/** Inserts an answer into the note beside the document, after the block with the caret. */
export function addMessageToNote(text: string) {
  try {
    const content = parseMarkdownToRichTextFragment(text, { mode: 'note' })
    eventBus.emit(customEvents.insertContent, {
      type: 'chat-message',
      content: { type: 'doc', content },
      timestamp: new Date().toISOString(),
    })
    toast.success(storeMessage('sivu8', '成功添加到笔记'))
  } catch (error) {
    const reason = describeError(error) || storeMessage('sivu7', '未知错误')
    toast.error(storeMessage('sivu10', '添加到笔记失败'), reason)
  }
}

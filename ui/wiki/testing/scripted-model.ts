// A scripted model for the host in memory. By default it answers each question by its schema.
import type { RetrievalHit, StreamChatRequest, StreamChatResult } from '../../../bridge/ai'
import type { IpcResult } from '../../../bridge/records'
import {
  answerLearningQuestion,
  type LearningQuestion,
  learningQuestionOf,
} from '../../../tests/stand-ins/learning-model'
import type { Answers } from '../../dev/fake-host'

type Reply = IpcResult<StreamChatResult>

/**
 * Stands in for the chat and retrieval calls. Each chat request is logged first, then offered to
 * `change`, and answered from its schema if that gives undefined.
 */
export class ScriptedModel {
  readonly questions: StreamChatRequest[] = []
  readonly cancelled: string[] = []
  /** Returns the reply to a question, or undefined for the default answer. */
  change: (question: LearningQuestion, request: StreamChatRequest) => Reply | Promise<Reply> | undefined =
    () => undefined

  /**
   * Arrow functions keep `this` bound to the model even after the object is spread into other
   * answers, as `openWikis` does.
   */
  readonly answers: Answers = {
    'agent.streamChat': async (request) => {
      if (!request) throw new Error('Nothing was asked')
      this.questions.push(request)
      // `questionOf` runs before `change`, so a request without a known schema rejects even if
      // `change` would have answered it. It is already logged by then, which makes `asked` throw
      // too.
      return (await this.change(questionOf(request), request)) ?? usualReply(request)
    },
    'agent.cancelChat': ({ signalId }) => {
      // Only notes the id. A reply that `change` still holds back stays pending until the test
      // settles it.
      this.cancelled.push(signalId)
      return { success: true, data: { interrupted: true } }
    },
    'plugin.retrieveContexts': ({ files }) => ({
      success: true,
      data: { hits: files.map(toHit), grouped: [], stats: { queryLength: 1, fileCount: 1, hitCount: 1 } },
    }),
    'plugin.getDocumentContext': () => ({ success: false, error: { message: '未能提取文件正文内容' } }),
  }

  get asked(): LearningQuestion[] {
    return this.questions.map(questionOf)
  }
}

const toHit = ({ fileId }: { fileId: string }): RetrievalHit => ({
  fileId,
  fileName: fileId,
  text: `A passage of ${fileId}`,
  similarity: 0.8,
})

/**
 * The output schema alone tells which question is asked; the prompt text plays no part.
 */
function questionOf({ outputFormat }: StreamChatRequest): LearningQuestion {
  const question = learningQuestionOf(outputFormat?.schema)
  if (!question) throw new Error('The request asks for no JSON of a wiki')
  return question
}

const usualReply = (request: StreamChatRequest): Reply =>
  replyWith({
    structuredOutput: answerLearningQuestion(questionOf(request), JSON.stringify(request.contextPayload)),
  })

/**
 * The outer `success` belongs to the call and the inner one to the chat. As `result` is spread
 * last, `replyWith({ success: false })` gives a call that worked with a chat that failed.
 */
export const replyWith = (result: Partial<StreamChatResult>): Reply => ({
  success: true,
  data: {
    success: true,
    text: '',
    message: '',
    signalId: '',
    mode: 'agent',
    scene: 'global_chat',
    ...result,
  },
})

/**
 * Here the call itself fails, so there is no `data`.
 */
export const failWith = (message: string, code?: string): Reply => ({
  success: false,
  error: { message, code },
})

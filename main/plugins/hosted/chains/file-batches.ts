// Answers a question about files by sending their whole text, in as many batches as the model's context requires.
import { type ChatMessage, isErrorResponse } from '../../../../base/plugin/chat'
import { constructBatchPrompt, constructBatchQuery, constructFinalQuery } from '../prompts/batches'
import { fileBlock } from '../prompts/questions'
import { type Ask, systemMessage, userMessage } from './chain-model'
import type { ChainChatContext } from './chat-context'
import { groupByTokens, sumTokens } from './tokens'

export async function answerInBatches(
  ask: Ask,
  context: ChainChatContext,
  history: ChatMessage[],
): Promise<string> {
  const { systemPrompt, fileContexts, availableContextTokens } = context
  const batches = groupByTokens(fileContexts, availableContextTokens)
  // The system message of a batch contains its files. They are only repeated as user messages when both fit into the
  // context.
  const fitsTwice = 2 * sumTokens(fileContexts) <= availableContextTokens
  const shared = fitsTwice
    ? [...history, ...fileContexts.map((file) => userMessage(fileBlock(file)))]
    : history

  const answers: string[] = []
  for (const [index, batch] of batches.entries()) {
    const answer = await ask([
      systemMessage(constructBatchPrompt(systemPrompt, batch)),
      ...shared,
      userMessage(constructBatchQuery(context, batch, index + 1, batches.length)),
    ])
    if (isErrorResponse(answer)) break
    answers.push(answer)
  }
  if (batches.length <= 1) return answers[0] ?? ''

  const analyses = answers.map(
    (answer, index): ChatMessage => ({
      role: 'assistant',
      content: `Batch ${index + 1} Analysis:\n${answer}`,
    }),
  )
  return ask([systemMessage(systemPrompt), ...shared, ...analyses, userMessage(constructFinalQuery(context))])
}

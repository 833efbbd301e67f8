/*
 * Looks in a memory shared by all callers before it passes a question to ask. The key is made from
 * the service, the model, the prompt, the system text and the payload, and only answers with a
 * value are remembered.
 */
import type { z } from 'zod'
import { type Answer, type Asker, ask, type Question } from '../asking'
import { AnswerMemory } from './answer-memory'

const memory = new AnswerMemory()

/** Asks only when the same model hasn't answered the same question yet. */
export async function askOnce<Schema extends z.ZodType>(
  asker: Asker,
  question: Question<Schema>,
): Promise<Answer<z.output<Schema>>> {
  const { serviceId, modelId } = asker.options
  const { prompt, system, payload } = question
  const key = await AnswerMemory.keyOf([serviceId, modelId, prompt, system, payload])
  const known = memory.get<z.output<Schema>>(key)
  if (known !== undefined) return { kind: 'value', value: known }
  const answer = await ask(asker, question)
  if (answer.kind === 'value') memory.set(key, answer.value)
  return answer
}

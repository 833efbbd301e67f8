// Sends a question of the wiki to a model. Each question is a request of its own and is answered in JSON.
import type { z } from 'zod/mini'
import { restoreError } from '../../../../base/errors/coded-error'
import { toError } from '../../../../base/values'
import { type ContextPayload, UNUSABLE_ANSWER } from '../../../../bridge/ai'
import type { Sivu } from '../../../common/host'
import type { AskOptions } from '../../store/types'
import { STOPPED, type WikiJob } from '../../store/wiki-job'
import { normalizeStructuredOutput, toJsonSchema } from './answer-schema'
import { fitPayload, type Reduction } from './payload'

export interface Question<Schema extends z.ZodMiniType> {
  /** The lines of the message. They are in Chinese, since the agent answers in the language of the question. */
  prompt: string[]
  system: string
  payload: ContextPayload
  /** Ways to shorten the payload, beginning with the least important part. */
  reductions?: Reduction[]
  /** The maximum length of the payload. */
  maxChars: number
  schema: Schema
}

export type Answer<T> =
  | { kind: 'value'; value: T }
  /** The model answered, but not in the requested form. Another try may help. */
  | { kind: 'unusable' }
  | { kind: 'failed'; error: Error }
  | { kind: 'stopped' }

/** The host, service and model that the questions of a job use. */
export interface Asker {
  host: Sivu
  job: WikiJob
  options: AskOptions
}

export async function ask<Schema extends z.ZodMiniType>(
  { host, job, options }: Asker,
  question: Question<Schema>,
): Promise<Answer<z.output<Schema>>> {
  const { payload, maxChars } = fitPayload(question.payload, question.maxChars, question.reductions)
  try {
    const reply = await job.request(host, 'agent', (signalId) =>
      host.agent.streamChat({
        serviceId: options.serviceId,
        modelId: options.modelId,
        messages: [{ role: 'user', content: question.prompt.join('\n') }],
        system: question.system,
        signalId,
        scene: 'global_chat',
        workspacePath: options.workspacePath,
        contextPayload: payload,
        contextMode: 'append-to-last-user',
        contextAlreadyInjected: false,
        contextMaxChars: maxChars,
        outputFormat: { type: 'json_schema', schema: toJsonSchema(question.schema) },
      }),
    )
    if (!reply.success) {
      return reply.error.code === UNUSABLE_ANSWER
        ? { kind: 'unusable' }
        : { kind: 'failed', error: restoreError(reply.error) }
    }
    const { aborted, structuredOutput, text } = reply.data
    if (aborted) return { kind: 'stopped' }
    const answer = normalizeStructuredOutput(structuredOutput ?? text)
    return answer ? { kind: 'value', value: question.schema.parse(answer) } : { kind: 'unusable' }
  } catch (error) {
    return job.signal.aborted ? { kind: 'stopped' } : { kind: 'failed', error: toError(error) }
  }
}

/**
 * Returns undefined for an unusable answer. Throws when there was no answer at all, since the next question would fail
 * as well.
 */
export function usableValue<T>(answer: Answer<T>, failedText: string): T | undefined {
  if (answer.kind === 'stopped') throw new Error(STOPPED)
  if (answer.kind === 'failed') throw answer.error.message ? answer.error : new Error(failedText)
  return answer.kind === 'value' ? answer.value : undefined
}

/** Throws an error with a message for the learner when the value, or the part of it that matters, is missing. */
export function requireValue<T>(
  answer: Answer<T>,
  texts: { failed: string; empty: string },
  isEmpty: (value: T) => boolean,
): T {
  const value = usableValue(answer, texts.failed)
  if (value === undefined || isEmpty(value)) throw new Error(texts.empty)
  return value
}

// Every question of the wiki to a model: one request of its own, answered in JSON.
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
  /** The lines of the message. In Chinese, since the agent answers in the language of the question. */
  prompt: string[]
  system: string
  payload: ContextPayload
  /** Least important first. */
  reductions?: Reduction[]
  /** Of the payload. */
  maxChars: number
  schema: Schema
}

export type Answer<T> =
  | { kind: 'value'; value: T }
  /** Something came, but not what was asked for. Asking again may help. */
  | { kind: 'unusable' }
  | { kind: 'failed'; error: Error }
  | { kind: 'stopped' }

/** Lends the questions of a job its host, service and model. */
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

/** Undefined for an unusable answer. Throws when there is none at all: then the next question would fail as well. */
export function usableValue<T>(answer: Answer<T>, failedText: string): T | undefined {
  if (answer.kind === 'stopped') throw new Error(STOPPED)
  if (answer.kind === 'failed') throw answer.error.message ? answer.error : new Error(failedText)
  return answer.kind === 'value' ? answer.value : undefined
}

/** Throws what the learner is to read when there is no value, or not the part of it that counts. */
export function requireValue<T>(
  answer: Answer<T>,
  texts: { failed: string; empty: string },
  isEmpty: (value: T) => boolean,
): T {
  const value = usableValue(answer, texts.failed)
  if (value === undefined || isEmpty(value)) throw new Error(texts.empty)
  return value
}

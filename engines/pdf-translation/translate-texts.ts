// Asks the user's service for the translations of a document's paragraphs.
import { uniq } from 'es-toolkit'
import { JobLimit } from '../../base/job-limit'
import type { CompletionRequest } from '../../base/plugin/host-tools'
import { retryOnRateLimit } from '../../base/rate-limit'
import { restoreMarks, withSourceMarks } from '../../base/translation/marks'
import {
  buildTranslationPrompt,
  splitTranslateInputsByChars,
  TRANSLATION_TEMPERATURE,
  type TranslationInstructions,
} from '../../base/translation/prompt'
import { readServiceRefusal } from '../../base/translation/refusal'
import { readTranslationReply } from '../../base/translation/reply'
import { messageOf } from '../../base/values'
import { EngineError } from '../common/errors'
import type { Job } from '../common/jobs'
import type { KeptTranslations } from './kept-translations'
import { texts } from './texts'

interface TranslationTask extends TranslationInstructions, Pick<CompletionRequest, 'serviceId' | 'modelId'> {
  /**
   * Batches add their translations here, and `translateTexts` reads its result from here, so
   * whatever was added before a failure is still kept.
   */
  kept: KeptTranslations
  onProgress(share: number): void
}

const BATCH_CHARS = 4000
const PARALLEL_BATCHES = 3
const ATTEMPTS_PER_TEXT = 2

/** Returns one translation for each source. Those in `kept` are reused, and new ones are added to it. */
export async function translateTexts(
  job: Job,
  sources: readonly string[],
  task: TranslationTask,
): Promise<string[]> {
  const { kept, onProgress } = task
  // A text that occurs several times is requested once and counts once in the progress.
  const distinct = uniq(sources)
  const missing = () => distinct.filter((text) => !kept.has(text))
  // With 10 distinct texts of which 4 are missing, this reports 0.6.
  const report = () => onProgress(1 - missing().length / distinct.length)
  const limit = new JobLimit(PARALLEL_BATCHES)
  const failures: unknown[] = []
  report()
  // When one request fails, the others under way are paid for already, so their translations are awaited and kept.
  await Promise.all(
    splitTranslateInputsByChars(
      missing().map((text) => ({ text })),
      BATCH_CHARS,
    ).map((batch) =>
      limit.run(async () => {
        // Batches that start after a failure send no request. Only those already under way go on.
        if (failures.length) return
        // The error is recorded instead of thrown, as a rejection would end `Promise.all` before
        // the other batches have finished.
        await translateBatch(
          job,
          batch.map(({ text }) => text),
          task,
        ).then(report, (error) => failures.push(error))
      }),
    ),
  )
  if (failures.length) throw failures[0]
  return sources.map((text) => kept.get(text) as string)
}

async function translateBatch(job: Job, batch: string[], task: TranslationTask) {
  let open = batch
  const replies = new Map<string, string>()
  for (let attempt = 0; attempt < ATTEMPTS_PER_TEXT && open.length; attempt++) {
    // The reply is read by position in `open`, which shrinks between attempts, so an index is
    // valid for this attempt only.
    const reply = readTranslationReply(await ask(job, open, task), open.length)
    const pairs = open.flatMap((source, index): [string, string][] => {
      const text = reply.get(index) ?? ''
      // Remembered even if its marks turn out to be damaged, as the fallback after the last
      // attempt. A later non-empty reply replaces an earlier one.
      if (text) replies.set(source, text)
      const translation = withSourceMarks(text, source)
      // A text without a usable translation gets no pair, so it stays in `open` and is asked for
      // again.
      return translation ? [[source, translation]] : []
    })
    await task.kept.add(pairs)
    open = open.filter((text) => !task.kept.has(text))
  }
  // A model that loses marks again would lose them next time too, and its words are paid for.
  const damaged = open.flatMap((source): [string, string][] => {
    const reply = replies.get(source)
    return reply ? [[source, restoreMarks(reply, source)]] : []
  })
  await task.kept.add(damaged)
  // Texts that never got a reply have nothing to restore. If 3 are open and 2 have replies, those
  // 2 are kept before this throws.
  if (damaged.length < open.length) throw new EngineError(texts.incompleteReply)
}

async function ask({ context, signal }: Job, batch: string[], task: TranslationTask): Promise<string> {
  const { system, user } = buildTranslationPrompt(batch, task)
  const { serviceId, modelId } = task
  const messages = [{ role: 'user' as const, content: user }]
  const request = { serviceId, modelId, system, messages, temperature: TRANSLATION_TEMPERATURE }
  try {
    return await retryOnRateLimit(() => context.aiServices.complete(request, signal), signal)
  } catch (cause) {
    // A cancelled job ends with the signal's own reason and isn't reported as a failure of the
    // service.
    signal.throwIfAborted()
    throw new EngineError(texts.serviceFailed(reasonOf(cause)), { cause })
  }
}

function reasonOf(failure: unknown): string {
  const refusal = readServiceRefusal(messageOf(failure))
  // Trimming removes the space that an empty detail would leave after the status.
  return refusal ? `${refusal.status} ${refusal.detail}`.trim() : messageOf(failure)
}

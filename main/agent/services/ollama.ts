// Finds a running Ollama, on the user's machine or in the local network, and asks it for its models.
import { isRecord, textOf } from '../../../base/values'
import type { AgentServiceModel, StoredAgentService } from '../../../bridge/ai'
import type { OpenRecord } from '../../../bridge/records'
import { fetchService, isLoopback, OLLAMA_URL } from '../../plugins'

export interface RunningOllama {
  /** The address that answered, which may differ from the one that the user has entered. */
  address: string
  models: AgentServiceModel[]
}

/** A machine that is switched off never answers. One that is on answers at once, unless it has to wake up. */
const TIMEOUT_MS = 1000
const TIMEOUT_AFTER_SILENCE_MS = 200
/**
 * The loopback address refuses a connection at once when nothing listens, so silence means that a model keeps the
 * machine busy.
 */
const LOOPBACK_TIMEOUT_FACTOR = 3

/** The addresses whose last request timed out. */
const timedOut = new Set<string>()

/** Returns undefined when no Ollama answers. */
export async function detectOllama({ sdkBaseURL }: StoredAgentService): Promise<RunningOllama | undefined> {
  const addresses = [sdkBaseURL || OLLAMA_URL, OLLAMA_URL, OLLAMA_URL.replace('127.0.0.1', 'localhost')]
  for (const address of new Set(addresses)) {
    const time = AbortSignal.timeout(timeoutFor(address))
    const answer = (await ask(`${address}/api/tags`, time)) ?? (await ask(`${address}/v1/models`, time))
    if (time.aborted) timedOut.add(address)
    else timedOut.delete(address)
    if (answer) return { address, models: normalizeOllamaModels(answer) }
  }
}

function timeoutFor(address: string): number {
  const timeoutMs = timedOut.has(address) ? TIMEOUT_AFTER_SILENCE_MS : TIMEOUT_MS
  return isLoopback(address) ? LOOPBACK_TIMEOUT_FACTOR * timeoutMs : timeoutMs
}

/** Returns undefined when there is no answer, or when it doesn't come from an Ollama. */
async function ask(url: string, signal: AbortSignal): Promise<OpenRecord | undefined> {
  if (signal.aborted) return undefined
  try {
    const response = await fetchService(url, { signal })
    const answer: unknown = response.ok && (await response.json())
    return isRecord(answer) && ('models' in answer || 'data' in answer) ? answer : undefined
  } catch {
    return undefined
  }
}

function normalizeOllamaModels({ models, data }: OpenRecord): AgentServiceModel[] {
  const entries = [models, data].find(Array.isArray) ?? []
  return entries.flatMap((entry: OpenRecord) => {
    const id = textOf(entry?.name) || textOf(entry?.model) || textOf(entry?.id)
    if (!id) return []
    const { family } = (entry.details ?? {}) as OpenRecord
    const description = textOf(family) || textOf(entry.digest)
    const chat = { type: 'chat', category: 'chat', supportsTools: true } as const
    return [{ id, name: id, description, ...chat, supportsImageGeneration: false }]
  })
}

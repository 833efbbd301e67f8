// Ollama runs on the user's machine and says itself which models it has.
import type { AgentServiceModel, StoredAgentService } from '../../bridge/ai'
import type { OpenRecord } from '../../bridge/records'
import { fetchService, OLLAMA_URL, textOf } from '../plugins'

/** Of the whole search. A local address answers or refuses at once; one in the network may stay silent. */
const SEARCH_MS = 2000
const ATTEMPT_MS = 1200

/** The models of the Ollama that runs; undefined when none does. */
export async function detectOllama({
  sdkBaseURL,
}: StoredAgentService): Promise<AgentServiceModel[] | undefined> {
  const deadline = AbortSignal.timeout(SEARCH_MS)
  const bases = new Set([sdkBaseURL || OLLAMA_URL, OLLAMA_URL, OLLAMA_URL.replace('127.0.0.1', 'localhost')])
  for (const base of bases) {
    for (const path of ['/api/tags', '/v1/models']) {
      const signal = AbortSignal.any([deadline, AbortSignal.timeout(ATTEMPT_MS)])
      const answer = await askForModels(base + path, signal).catch(() => undefined)
      if (answer) return normalizeOllamaModels(answer)
    }
  }
}

async function askForModels(url: string, signal: AbortSignal): Promise<OpenRecord | undefined> {
  signal.throwIfAborted()
  const response = await fetchService(url, { signal })
  return response.ok ? ((await response.json()) as OpenRecord) : undefined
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

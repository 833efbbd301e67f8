import { startStandIn } from './start-stand-in'

/** `waitMs` is the time that Ollama takes to list its models. */
export async function startOllama({ waitMs = 0 } = {}) {
  const ollama = await startStandIn('ollama.mjs', '0', String(waitMs))
  const change = async (method: string, path: string, model: string) =>
    void (await fetch(new URL(path, ollama.url), { method, body: JSON.stringify({ model }) }))
  return {
    ...ollama,
    pull: (model: string) => change('POST', '/api/pull', model),
    remove: (model: string) => change('DELETE', '/api/delete', model),
  }
}

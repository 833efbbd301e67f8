// Stands in for Ollama: node ollama.mjs [PORT] [WAIT_MS] prints its address. With a wait it answers as late as a machine
// that has just been woken; with a long one it is as silent as a machine that is off.
//
// It has two models. As with the real one, DELETE /api/delete and POST /api/pull {"model": NAME} take models away and
// bring new ones. GET /log lists all requests; DELETE /log empties the list.
import http from 'node:http'

const [port = 0, waitMs = 0] = process.argv.slice(2).map(Number)
const models = new Map([
  ['whale:7b', 'llama'],
  ['minnow:latest', 'qwen2'],
])
const log = []
const wait = (ms) => new Promise((resolve) => setTimeout(resolve, ms))

const tags = () => ({
  models: [...models].map(([name, family]) => ({
    name,
    model: name,
    modified_at: '2026-03-05T08:15:30.123456789+01:00',
    size: 2_019_393_189,
    digest: 'a80c4f17acd55265feec403c7aef86be0c25983ab279d83f3bcd3abbcb5b8b72',
    details: {
      parent_model: '',
      format: 'gguf',
      family,
      families: [family],
      parameter_size: '7.2B',
      quantization_level: 'Q4_K_M',
    },
  })),
})

const openAiModels = () => ({
  object: 'list',
  data: [...models.keys()].map((id) => ({
    id,
    object: 'model',
    created: 1_772_694_930,
    owned_by: 'library',
  })),
})

function chat(response, { model }) {
  if (!models.has(model)) {
    const message = `model "${model}" not found, try pulling it first`
    return sendJson(response, 404, { error: { message, type: 'api_error', param: null, code: null } })
  }
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  const about = { id: 'chatcmpl-42', object: 'chat.completion.chunk', created: 1_772_694_930, model }
  const send = (content, finish_reason = null) => {
    const choices = [{ index: 0, delta: { role: 'assistant', content }, finish_reason }]
    response.write(`data: ${JSON.stringify({ ...about, system_fingerprint: 'fp_ollama', choices })}\n\n`)
  }
  for (const word of ['The ', 'local ', 'whale ', 'answers.']) send(word)
  send('', 'stop')
  response.end('data: [DONE]\n\n')
}

function sendJson(response, status, body) {
  response.writeHead(status, { 'content-type': 'application/json' })
  response.end(JSON.stringify(body))
}

async function readJson(request) {
  const parts = await request.toArray()
  return parts.length ? JSON.parse(Buffer.concat(parts)) : undefined
}

const routes = {
  'GET /': (response) => response.end('Ollama is running'),
  'GET /api/tags': (response) => sendJson(response, 200, tags()),
  'GET /v1/models': (response) => sendJson(response, 200, openAiModels()),
  'POST /v1/chat/completions': chat,
  'DELETE /api/delete'(response, { model }) {
    response.writeHead(models.delete(model) ? 200 : 404).end()
  },
  'POST /api/pull'(response, { model }) {
    models.set(model, 'llama')
    sendJson(response, 200, { status: 'success' })
  },
}

const server = http.createServer(async (request, response) => {
  const { method, url, headers } = request
  if (url === '/log') {
    if (method === 'DELETE') log.length = 0
    return response.end(JSON.stringify(log))
  }
  const body = await readJson(request)
  log.push({ method, url, auth: headers.authorization, body })
  if (waitMs && method === 'GET') await wait(waitMs)
  const route = routes[`${method} ${url}`]
  if (route) route(response, body ?? {})
  else response.writeHead(404).end('404 page not found')
})
server.listen(port, '127.0.0.1', () => console.log(`http://127.0.0.1:${server.address().port}`))

// Requests, pushes and large data between a page and the host, beside a bare socket that does the same.
import { cpSync, readFileSync, writeFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { WebSocketServer } from 'ws'
import { startPlatform } from '../../main/platform'
import type { Figure } from './figure'

/** Milliseconds. */
interface Times {
  /**
   * For one request, from the middle one of many batches.
   */
  request: number
  /**
   * From the question until both its answer and the last number have arrived.
   */
  pushes: number
  upload: number
  /** The longest time for which the page is blocked while up to 200 MB are sent. */
  uploadBlock: number
  download: number
  downloadBlock: number
}

/**
 * Serves a copy of the pages with a benchmark page added, opens it in a window and waits for the
 * times that the page sends back.
 */
export async function measureWire(folder: string): Promise<Figure[]> {
  const pagesFolder = join(folder, 'pages')
  cpSync('ui/public', pagesFolder, { recursive: true })
  cpSync('tests/bench/reference/wire-page.js', join(pagesFolder, 'wire-page.js'))
  writeFileSync(
    join(pagesFolder, 'wire.html'),
    '<title>Bench</title><script type="module" src="wire-page.js"></script>',
  )

  const bareServer = await startBareServer()
  // Resolves with the times from the page. An error in its console or a failed start rejects,
  // since the page would then send nothing and this would wait forever.
  const { bridge, bare } = await new Promise<{ bridge: Times; bare: Times }>((resolve, reject) => {
    const starting = startPlatform({
      profileFolder: join(folder, 'browser'),
      pagesFolder,
      pageScript: readFileSync('dist/main/page-script.js', 'utf8'),
      useGpu: false,
      // Any name but the first two is taken as the final report, with the times as its question.
      async onRequest(name, [question], window) {
        if (name === 'bare-address') return bareServer.address
        if (name === 'ask') return answer(question, (number) => window.push('renderer-message', number))
        resolve(question as { bridge: Times; bare: Times })
        // Closing waits for a later turn, after this handler has returned. The platform is known
        // by then, as only its own window can send requests.
        setTimeout(async () => (await starting).close())
      },
      onMessage() {},
    })
    const size = { width: 800, height: 600 }
    starting
      .then((platform) => platform.windows.open({ page: 'wire.html', title: 'Bench', size }))
      .then((window) => window.on('consoleError', ({ message }) => reject(new Error(message))), reject)
  })
  bareServer.close()

  // The limit is in milliseconds and belongs to the bridge. The bare time of the same key stands
  // beside it for comparison.
  const figure = (what: string, key: keyof Times, limit: number): Figure => {
    return { what, value: bridge[key], unit: 'ms', limit, bare: { what: 'a bare socket', value: bare[key] } }
  }
  return [
    figure('A small request', 'request', 1),
    figure('5,000 pushes in order', 'pushes', 200),
    figure('50 MB to the host', 'upload', 500),
    figure('The page still, 200 MB to the host', 'uploadBlock', 100),
    figure('50 MB to the page', 'download', 500),
    figure('The page still, 200 MB to the page', 'downloadBlock', 100),
  ]
}

async function startBareServer() {
  // The payload limit of 1 GiB leaves room for the large uploads. Compression stays off, because
  // the zeros sent here would shrink to almost nothing and the time would say little about moving
  // bytes.
  const server = new WebSocketServer({
    host: '127.0.0.1',
    port: 0,
    maxPayload: 1 << 30,
    perMessageDeflate: false,
  })
  server.on('connection', (socket) => {
    socket.on('message', (data: Buffer, isBinary) => {
      // The library hands over text as a Buffer too. Left as it is, "send 50000000" would pass for
      // an upload and get "received".
      const question = isBinary ? data : data.toString()
      socket.send(answer(question, (number) => socket.send(`push${number}`)))
    })
  })
  await new Promise((resolve) => server.once('listening', resolve))
  const { port } = server.address() as AddressInfo
  return { address: `ws://127.0.0.1:${port}`, close: () => server.close() }
}

/** The answer to a text or bytes. "push N" pushes N numbers before it is answered, "send N" gets N bytes. */
function answer(question: unknown, push: (number: number) => void): string | Uint8Array {
  if (typeof question !== 'string') return 'received'
  // "push 5000" pushes 0 to 4999 and then gives "done". "a small question" has no known order and
  // gives "done" at once.
  const [order, count] = question.split(' ')
  if (order === 'send') return new Uint8Array(Number(count))
  if (order === 'push') for (let number = 0; number < Number(count); number++) push(number)
  return 'done'
}

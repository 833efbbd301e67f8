// Serves the page of the PDF viewer on this machine. The request `app.startServer` returns its address.
import { randomInt } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type RequestListener, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { appLogger } from '../diagnostics/logger'
import { resolveResourcePath } from '../paths'
import type { RequestGroup } from '../requests'
import { sendDirectoryPage } from './directory-page'

const PREFERRED_PORT = 31122
/**
 * Both ends are included; `randomInt` excludes its upper bound, hence the + 1 below.
 */
const FALLBACK_PORTS = { from: 3000, to: 65535 }
const PORT_ATTEMPTS = 10

interface StaticServer {
  address: string
  close(): Promise<void>
}

/**
 * Holds the promise rather than the finished server, so that a request during the start waits for
 * the same one.
 */
let running: Promise<StaticServer> | undefined

export const staticServerRequests: RequestGroup = () => ({
  'app.startServer': async () => {
    appLogger.info('start-server')
    running ??= startOnFreePort() // Concurrent requests share one start.
    const { address } = await running
    return address
  },
})

async function startOnFreePort(): Promise<StaticServer> {
  try {
    const folder = resolveResourcePath('../apps/pdfjs', 'dist/apps/pdfjs')
    const port = await findFreePort(PREFERRED_PORT)
    // Another program can take the port before the server listens. The system then chooses one.
    const server = await startStaticServer(folder, port).catch(() => startStaticServer(folder, 0))
    appLogger.info('end-server', server.address)
    return server
  } catch (error) {
    // After a failed search for a port or a failed start, the next request can try again instead
    // of getting the same rejected promise.
    running = undefined
    throw error
  }
}

/** Part of the contract; only tests call it so far. */
export async function stopStaticServer(): Promise<void> {
  // Waits for a start still under way; a failed one leaves nothing to close.
  const stopping = await running?.catch(() => undefined)
  // Cleared before closing, so that a request in the meantime starts a new server instead of
  // getting the address of this one.
  running = undefined
  if (!stopping) return
  try {
    await stopping.close()
    appLogger.info('Server closed successfully')
  } catch (error) {
    appLogger.error('Error closing server:', error)
    throw error
  }
}

/**
 * Tries each port by listening on it briefly, so the result holds only for that moment. If 31122
 * is taken, up to nine random ports from 3000 to 65535 follow.
 */
export async function findFreePort(preferred: number): Promise<number> {
  let port = preferred
  for (let attempt = 0; attempt < PORT_ATTEMPTS; attempt++) {
    if (await isPortFree(port)) return port
    appLogger.info(`Port ${port} is in use, trying another port...`)
    port = randomInt(FALLBACK_PORTS.from, FALLBACK_PORTS.to + 1)
  }
  throw new Error('Unable to find an available port after multiple attempts')
}

/**
 * Any error in listening counts as taken. The trial servers are closed before it returns, or they
 * would block the port themselves.
 */
export async function isPortFree(port: number): Promise<boolean> {
  try {
    await closeAll(await listen(port, () => {}))
    return true
  } catch {
    return false
  }
}

export async function startStaticServer(folder: string, port: number): Promise<StaticServer> {
  const { default: sirv } = await import('sirv')
  const sendFile = sirv(folder, { dev: true, etag: true }) // "dev" reads the folder anew for each request.
  const servers = await listen(port, (request, response) => {
    const fail = (error: unknown) => answerFailure(response, error)
    response.once('pipe', (file) => file.once('error', fail)) // Otherwise an unreadable file would end the host.
    try {
      // sirv calls the third argument when it has no file for the path. The directory page is sent
      // asynchronously, so its failure needs its own `catch`; the `try` sees only what is thrown
      // at once.
      sendFile(request, response, () => sendDirectoryPage(folder, request, response).catch(fail))
    } catch (error) {
      fail(error)
    }
  })
  return { address: `http://localhost:${portOf(servers[0])}`, close: () => closeAll(servers) }
}

/** Listens on both addresses that "localhost" can mean. Not every machine has the second one. */
async function listen(port: number, onRequest: RequestListener): Promise<[Server, ...Server[]]> {
  // With port 0 the system picks the port here, and the second server must take the same one,
  // since the address names only one.
  const first = await listenOn('127.0.0.1', port, onRequest)
  try {
    return [first, await listenOn('::1', portOf(first), onRequest)]
  } catch (error) {
    if (['EADDRNOTAVAIL', 'EAFNOSUPPORT'].includes((error as NodeJS.ErrnoException).code ?? ''))
      return [first]
    // Any other error, such as a port taken on ::1 only, fails the whole call, so the first server
    // must not keep listening.
    await closeAll([first])
    throw error
  }
}

async function listenOn(host: string, port: number, onRequest: RequestListener): Promise<Server> {
  const server = createServer(onRequest).listen(port, host)
  // `once` rejects when the server emits "error", so a taken port reaches the caller as a
  // rejection.
  await once(server, 'listening')
  return server
}

const portOf = (server: Server) => (server.address() as AddressInfo).port

async function closeAll(servers: Server[]): Promise<void> {
  await Promise.all(
    servers.map((server) => {
      const closed = new Promise<void>((done, fail) =>
        server.close((error) => (error ? fail(error) : done())),
      )
      // `close` waits for open connections to end, so a client that is still loading would hold it
      // up.
      server.closeAllConnections()
      return closed
    }),
  )
}

function answerFailure(response: ServerResponse, error: unknown) {
  appLogger.error('Server error:', error)
  // Once the headers are out, the status can't change; cutting the connection shows the client
  // that the answer is incomplete.
  if (response.headersSent) response.destroy()
  else response.writeHead(500).end('Internal Server Error')
}

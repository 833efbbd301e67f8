import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import WebSocket from 'ws'
import type { RunningApp } from '../../running-app'

interface Answer {
  id?: number
  result?: unknown
  error?: { message: string }
}

interface Evaluated<T> {
  result: { value: T }
  exceptionDetails?: { text: string; exception?: { description?: string } }
}

interface Place {
  x: number
  y: number
}

const DRAG_STEPS = 40
const FRAME_MS = 16

/**
 * A page at the debugging port of its browser. Playwright isn't used, because it is sent all network data of the page, which
 * falsifies the times: a document of 90 MB then takes half a minute to open.
 */
export class PlainPage {
  readonly #calls = new Map<number, (answer: Answer) => void>()

  private constructor(private readonly socket: WebSocket) {
    socket.on('message', (text) => {
      const answer = JSON.parse(String(text)) as Answer
      this.#calls.get(answer.id ?? 0)?.(answer)
    })
  }

  /** Ends Playwright's connection to the application, which slows every new frame, and connects to its window. */
  static async takeOver(app: RunningApp): Promise<PlainPage> {
    await app.browser.close()
    return PlainPage.connect(app.debugPort, (address) => address.startsWith('chrome-extension:'))
  }

  static async connect(port: number | string, isWanted: (address: string) => boolean): Promise<PlainPage> {
    for (;;) {
      const response = await fetch(`http://127.0.0.1:${port}/json/list`)
      const targets = (await response.json()) as { type: string; url: string; webSocketDebuggerUrl: string }[]
      const target = targets.find(({ type, url }) => type === 'page' && isWanted(url))
      if (target) {
        const socket = new WebSocket(target.webSocketDebuggerUrl, { perMessageDeflate: false })
        await once(socket, 'open')
        return new PlainPage(socket)
      }
      await wait(50)
    }
  }

  async send<Result>(method: string, params: object = {}): Promise<Result> {
    const id = this.#calls.size + 1
    const answer = await new Promise<Answer>((resolve) => {
      this.#calls.set(id, resolve)
      this.socket.send(JSON.stringify({ id, method, params }))
    })
    if (answer.error) throw new Error(`${method}: ${answer.error.message}`)
    return answer.result as Result
  }

  /** Only the source of the function is sent to the page, so it can use nothing from outside itself. */
  async evaluate<Values extends unknown[], Result>(
    work: (...values: Values) => Result,
    ...values: Values
  ): Promise<Awaited<Result>> {
    const expression = `(${work})(...${JSON.stringify(values)})`
    const options = { awaitPromise: true, returnByValue: true, userGesture: true }
    const { result, exceptionDetails } = await this.send<Evaluated<Awaited<Result>>>('Runtime.evaluate', {
      expression,
      ...options,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  /** Drags from one place to another, one step in each frame. */
  async drag(from: Place, to: Place, modifiers = 0) {
    const mouse = (type: string, { x, y }: Place, buttons: number) =>
      this.send('Input.dispatchMouseEvent', {
        type,
        x,
        y,
        buttons,
        modifiers,
        clickCount: 1,
        button: 'left',
      })
    await mouse('mousePressed', from, 1)
    for (let step = 1; step <= DRAG_STEPS; step++) {
      const part = step / DRAG_STEPS
      await mouse('mouseMoved', { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part }, 1)
      await wait(FRAME_MS)
    }
    await mouse('mouseReleased', to, 0)
  }

  close() {
    this.socket.close()
  }
}

/** Returns the port that a browser has chosen which was started with the port 0. */
export async function debuggingPort(profileFolder: string): Promise<string> {
  const path = join(profileFolder, 'DevToolsActivePort')
  for (;;) {
    const [port] = existsSync(path) ? readFileSync(path, 'utf8').split('\n') : []
    if (port) return port
    await wait(50)
  }
}

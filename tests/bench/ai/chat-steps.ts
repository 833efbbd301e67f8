// The steps of a user who asks questions, as functions that run in the window. Only the source of the called function is
// sent there, so it can use nothing from this file but `bench`, which `putChatTools` installs in the window first.

declare const bench: {
  /** Resolves with the first visible element that matches, once there is one. */
  find(selector: string, text?: string): Promise<HTMLElement>
  /** Resolves when all changes so far are painted. */
  painted(): Promise<void>
  startWatching(): void
  endWatching(): Watched
}

/** Milliseconds. */
export interface Watched {
  /** The slowest 5 % take longer. */
  slowFrame: number
  longestFrame: number
  /** The longest time for which the page was blocked. */
  stall: number
  /** The longest time from a key press until its effect is painted. */
  slowestKey: number
}

export function putChatTools() {
  const find = async (selector: string, text = '') => {
    for (;;) {
      const found = [...document.querySelectorAll(selector)].find(
        (one) =>
          one.checkVisibility() && (one.getAttribute('aria-label') ?? one.textContent).startsWith(text),
      )
      if (found) return found
      await new Promise((resolve) => setTimeout(resolve, 5))
    }
  }
  const { port1, port2 } = new MessageChannel()
  /** A message that is posted in a frame's callback arrives after the frame is drawn. */
  const painted = () =>
    new Promise((resolve) => {
      requestAnimationFrame(() => {
        port1.addEventListener('message', resolve, { once: true })
        port2.postMessage(0)
      })
    })
  port1.start()

  let [frames, keys, stall] = [[], [], 0] as [number[], number[], number]
  let [lastFrame, lastTick, timer] = [0, 0, 0]
  const noteFrame = (now: number) => {
    if (lastFrame) frames.push(now - lastFrame)
    lastFrame = now
    if (timer) requestAnimationFrame(noteFrame)
  }
  const noteTick = () => {
    const now = performance.now()
    stall = Math.max(stall, now - lastTick)
    lastTick = now
  }
  const noteKey = async ({ timeStamp }: Event) => {
    await painted()
    keys.push(performance.now() - timeStamp)
  }
  const startWatching = () => {
    ;[frames, keys, stall, lastFrame, lastTick] = [[], [], 0, 0, performance.now()]
    timer = window.setInterval(noteTick, 1)
    requestAnimationFrame(noteFrame)
    addEventListener('keydown', noteKey, true)
  }
  const endWatching = () => {
    clearInterval(timer)
    timer = 0
    removeEventListener('keydown', noteKey, true)
    frames.sort((a, b) => a - b)
    const slowFrame = frames[Math.floor(frames.length * 0.95)]
    return { slowFrame, longestFrame: frames.at(-1), stall, slowestKey: Math.max(...keys) }
  }
  Object.assign(globalThis, { bench: { find, painted, startWatching, endWatching } })
}

export const startWatching = () => bench.startWatching()
export const endWatching = () => bench.endWatching()

export async function showChats() {
  ;(await bench.find('nav button', 'Chat')).click()
  await bench.find('textarea')
}

/** Returns the milliseconds from the click in the list of chats until the end of the last answer is on the screen. */
export async function openChat(name: string, ending: string): Promise<number> {
  const clicked = performance.now()
  ;(await bench.find('nav button', name)).click()
  for (;;) {
    await bench.painted()
    const log = [...document.querySelectorAll('[role="log"]')].find((one) => one.checkVisibility())
    if (log?.textContent.includes(ending)) return performance.now() - clicked
  }
}

export async function startNewChat() {
  ;(await bench.find('button', 'New Conversation')).click()
  await bench.find('h2, h3', 'Recommended')
}

/** Uses the menu below the question field. */
export async function chooseModel(from: string, to: string) {
  ;(await bench.find('button', from)).click()
  const service = await bench.find('[aria-haspopup="menu"]', 'Stand-in')
  service.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight', bubbles: true }))
  ;(await bench.find('[role="menuitem"]', to)).click()
  await bench.find('button', to)
}

/** Returns the time at which Enter was pressed. */
export async function ask(text: string): Promise<number> {
  const field = await bench.find('textarea')
  Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')?.set?.call(field, text)
  field.dispatchEvent(new Event('input', { bubbles: true }))
  await bench.painted()
  const pressed = Date.now()
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))
  return pressed
}

/** Returns the time at which the button was pressed. */
export async function stopAnswer(): Promise<number> {
  const button = await bench.find('button', 'Stop')
  const pressed = Date.now()
  button.click()
  return pressed
}

/** Waits until another question can be asked. Returns the time of the last change of the chat. */
export async function awaitAnswer(): Promise<number> {
  const log = await bench.find('[role="log"][aria-busy="true"]')
  let changed = 0
  const observer = new MutationObserver(() => {
    changed = Date.now()
  })
  observer.observe(log, { subtree: true, childList: true, characterData: true })
  for (let isBusy = true; isBusy; isBusy = log.ariaBusy === 'true')
    await new Promise((resolve) => setTimeout(resolve, 500))
  observer.disconnect()
  return changed
}

/** Reads an answer whose words are the times at which they were sent. Returns how long each took to the screen. */
export async function readDelays(): Promise<number[]> {
  const log = await bench.find('[role="log"]')
  const delays: number[] = []
  let last = 0
  for (let isBusy = true; isBusy; isBusy = log.ariaBusy === 'true') {
    await bench.painted()
    const times =
      log
        .querySelector('article:last-of-type')
        ?.textContent.match(/\d{13}/g)
        ?.map(Number) ?? []
    const shown = Date.now()
    for (const time of times.filter((one) => one > last)) delays.push(shown - time)
    last = times.at(-1) ?? 0
  }
  return delays
}

export async function focusSearch() {
  ;(await bench.find('nav input')).focus()
}

/** Returns the time at which a paragraph that begins with the text was on the screen. */
export async function awaitText(text: string): Promise<number> {
  await bench.find('[role="log"] p', text)
  await bench.painted()
  return Date.now()
}

export async function awaitIdle() {
  await bench.find('button', 'Send')
}

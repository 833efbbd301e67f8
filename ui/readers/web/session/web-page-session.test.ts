// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { WebViewEvent } from '../../../../bridge/web-view'
import type { HostChannel } from '../../../common/host'
import { HistoryManager } from './history-manager'
import { normalizeUrl } from './normalize-url'
import { WebPageSession } from './web-page-session'

vi.mock('../runtime/executor.ts?bundled', () => ({ default: 'runtime' }))
// Sessions share one storage key, so addresses from one test would otherwise appear in the next.
beforeEach(() => localStorage.clear())

/**
 * Starts a session on a fake host channel. `on` keeps the listener that the session registers, and
 * `emit` calls it with the id of the created iframe, as if the host had sent the events.
 */
function openSession() {
  let listener: (event: object, push: unknown) => void
  const invoke = vi.fn(async (..._args: unknown[]) => '')
  const on = (_stream: string, registered: typeof listener) => {
    listener = registered
    return () => {}
  }
  const onError = vi.fn()
  const session = new WebPageSession({ invoke, on } as unknown as HostChannel, { onError })
  session.initialize(document.body, 'one.test')
  const frameId = document.querySelector('iframe')?.id
  const emit = (...events: WebViewEvent[]) => {
    for (const event of events) listener({}, { frameId, event })
  }
  return { session, emit, invoke, onError, frameId }
}

const started = { type: 'startedLoading' } as const
const stopped = { type: 'stoppedLoading' } as const
const domReady = { type: 'domReady' } as const
const ONE = 'https://one.test/'
const firstPage: WebViewEvent[] = [started, { type: 'navigated', url: ONE }, domReady, stopped]

// Each row gives the events that follow a fully loaded first page, and whether scripts may run
// afterwards.
test.each<[string, WebViewEvent[], boolean]>([
  ['a page', [], true],
  ['a start of loading', [started], false],
  ['loading that brings no document', [started, stopped], true],
  ['an error page', [started, { type: 'loadFailed', url: 'https://typo.test/' }, domReady, stopped], false],
  ['a step within the page', [started, { type: 'navigatedInPage', url: `${ONE}#a` }, stopped], true],
])(
  'after %s scripts run or are refused, reload works and the history holds the page',
  async (_name, events, isReady) => {
    const { session, emit, invoke, frameId } = openSession()
    emit(...firstPage, ...events)
    // A refusal is turned into its message, so that one comparison covers both outcomes.
    expect(await session.readText().catch(({ message }) => message)).toBe(
      isReady ? '' : 'WebView不可用或未准备好',
    )
    expect(session.getUrlHistory()).toEqual([ONE])
    session.refresh()
    await vi.waitFor(() => expect(invoke).toHaveBeenCalledWith('web-view:go', frameId, 'reload'))
  },
)

test('a failure of a view that has been removed is not reported', async () => {
  const { session, invoke, onError } = openSession()
  invoke.mockRejectedValue(new Error('gone'))
  // One failure is reported while the view still exists. It must arrive before the next steps, so
  // that the final count of 1 shows that nothing was added.
  await vi.waitFor(() => expect(onError).toHaveBeenCalledOnce())
  session.goBack()
  // Runs before the rejection of `goBack` can be handled, so that failure meets a removed view.
  session.cleanup()
  // A timer fires after the pending promise callbacks, which gives a wrong report time to appear.
  await new Promise((resolve) => setTimeout(resolve))
  expect([onError.mock.calls.length, document.querySelector('iframe')]).toEqual([1, null])
})

test('the history holds the newest addresses once each, and outlives its tab', () => {
  // This parses as JSON but is no list, so the history starts empty.
  localStorage.setItem('urlHistory', '{"no":"list"}')
  const history = new HistoryManager(3)
  for (const url of ['a', 'b', '', 'c', 'a', 'd']) history.addUrl(url)
  // After c the list is c, b, a. The second a makes it a, c, b, and d pushes out b. Index 3 is
  // past the end, so nothing is removed.
  expect(history.removeUrl(3)).toEqual(['d', 'a', 'c'])
  history.removeUrl(1)
  expect(new HistoryManager().getHistory()).toEqual(['d', 'c'])
})

// The text localhost:8080 already parses as an address whose scheme is "localhost:", so no https
// is put before it.
test.each([
  [' one.test ', ONE],
  ['localhost:8080', 'localhost:8080'],
  ['', ''],
])('"%s" is the address "%s"', (text, url) => expect(normalizeUrl(text)).toBe(url))

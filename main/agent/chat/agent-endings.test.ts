/*
 * Checks the turns that end early. A failure of the service, the connection or the process must
 * reject with a message for the user, while a stop resolves to a reply marked aborted that keeps
 * the text so far. Scripted steps make the service refuse, cut its stream or hang, and a hanging
 * answer holds the turn half way so that a test can act on it. Several tests also check that no
 * process of the agent is left.
 */
import { spawnSync } from 'node:child_process'
import { expect, test } from 'vitest'
import type { Step } from '../../../tests/stand-ins/agent-service'
import { userDataFolder } from '../../host'
import { createService } from '../../plugins'
import { KEY, withRealAgent } from '../testing/real-agent'

const agent = withRealAgent()

/**
 * Undefined while nothing was pushed, which is what the cases without a text expect.
 */
const textSoFar = () => agent.pushes('chat:progress').at(-1)?.fullMessage

/**
 * The promise is wrapped in an object, because an async function that returned it bare would wait
 * for it, and this turn doesn't end until the test acts.
 */
async function askUntilHalfAnswered() {
  const reply = agent.ask(agent.service.play({ text: 'So far', end: 'hang' }))
  await expect.poll(textSoFar, { timeout: 150_000 }).toBe('So far')
  return { reply }
}

test.each<[string, Step, RegExp, string?]>([
  [
    'a wrong key',
    { status: 401, message: `Bad key ${KEY}` },
    /^Provider request failed \(401\): .*Bad key \*\*\*/,
  ],
  ['an overloaded service', { status: 529, message: 'Busy' }, /^Provider request failed \(529\): .*Busy/],
  ['an address without this format', { status: 404 }, /^Provider request failed \(404\): $/],
  ['a cut stream', { text: 'So far', end: 'cut' }, /^The connection broke$/, 'So far'],
])('%s fails the turn, and is no answer', async (_name, step, message, text) => {
  await expect(agent.ask(agent.service.play(step))).rejects.toThrow(message)
  // Text that came before the cut has been pushed and stays, though the turn fails.
  expect(textSoFar()).toBe(text)
  // Failed requests may be repeated, but at most twice.
  expect(agent.service.requests.length).toBeLessThanOrEqual(3)
  // grep -l prints the names of files that contain the key, so empty output means that the turn
  // wrote it nowhere in the user data.
  expect(spawnSync('grep', ['-rl', KEY, userDataFolder()]).stdout.toString()).toBe('')
})

test('an unreachable service fails the turn', async () => {
  // The address points to a local port where no server is expected, so the connection is refused
  // at once.
  await createService({
    name: 'Gone',
    apiKey: KEY,
    sdkBaseURL: 'http://127.0.0.1:2',
    models: [{ id: 'lantern' }],
  })
  await expect(agent.ask('Why?', { serviceId: 'gone' })).rejects.toThrow(/^Unable to connect.*ECONNREFUSED/)
})

test('a model that never stops calling tools meets the limit', async () => {
  // 50 steps are more than the 40 requests a turn may make, so the limit ends it and not the end
  // of the script.
  const steps = Array<Step>(50).fill({ tools: [['TodoWrite', { todos: [] }]] })
  await expect(agent.ask(agent.service.play(...steps))).rejects.toThrow('limit of steps')
  expect(agent.service.requests).toHaveLength(40)
})

test('a killed process fails the turn', async () => {
  const { reply } = await askUntilHalfAnswered()
  // SIGKILL can't be caught, so the process has no chance to report its own end.
  for (const id of agent.processIds()) process.kill(id, 'SIGKILL')
  await expect(reply).rejects.toThrow("The agent's process terminated by signal SIGKILL")
})

test('Stop before the process has started costs nothing', async () => {
  const reply = agent.ask('Why?')
  // Sent without awaiting the reply, so it arrives while the turn is still being prepared. The
  // second stop below finds nothing running any more.
  expect(await agent.stop()).toMatchObject({ data: { interrupted: true } })
  expect(await reply).toMatchObject({ aborted: true, text: '' })
  expect(await agent.stop()).toMatchObject({ data: { interrupted: false } })
  expect(agent.processIds()).toEqual([])
})

test('Stop keeps the text so far and ends the process', async () => {
  const { reply } = await askUntilHalfAnswered()
  expect(agent.processIds()).toHaveLength(1)
  await agent.stop()
  expect(await reply).toMatchObject({ aborted: true, text: 'So far', mode: 'agent' })
  // Polled, because the connection and the process may close a little after the reply.
  await expect.poll(() => agent.service.requests[0]?.end).toBe('closed')
  await expect.poll(agent.processIds).toEqual([])
})

test('a page that is gone stops its turn', async () => {
  const { reply } = await askUntilHalfAnswered()
  // Stands for a page loaded anew, which no longer waits for the answer of the old one.
  agent.window.emit('domReady', undefined)
  expect(await reply).toMatchObject({ aborted: true })
  await expect.poll(agent.processIds).toEqual([])
})

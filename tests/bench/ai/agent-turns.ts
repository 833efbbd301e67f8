// Questions to the agent in the running program, with 30 skills and 5,000 documents.
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { Folder } from '../../../main/library/sync/testing/folder'
import { writeLibrary } from '../../pdf-library'
import { agentProcessesOf, isRunning } from '../../processes'
import { type AgentServiceStandIn, type Step, startAgentService } from '../../stand-ins/agent-service'
import { type Figure, median, ratio } from '../figure'
import { heartbeat, longestStandstill, standstillFigure, startIdleProcess } from '../standstill'
import { timeBareTurn } from './agent-bare-turn'
import { frameFigures, watchAnswer } from './chat'
import { type ChatPrograms, withChatPrograms } from './chat-programs'
import * as steps from './chat-steps'

const RUNS = 3
const DOCUMENTS = 5000
const USER_SKILLS = 24 // Six more are built in.
/**
 * `awaitText` looks for a paragraph that begins with this word, so the scripted answers have to
 * start with it.
 */
const ANSWER = 'Finished'

const section = (_: unknown, index: number) =>
  `## Section ${index}\n\nThe **cache** keeps $x_{${index}}^2$ entries, 缓存。\n\n$$\\int_0^${index} e^{-x}dx$$\n\n\`\`\`js\nlet a${index} = ${index};\n\`\`\`\n\n`
/**
 * A section has 104 to 114 characters, depending on the digits of its index. All 200 make about
 * 22,000, which the slice cuts to 20,000, if need be in the middle of a section.
 */
const LONG_ANSWER = Array.from({ length: 200 }, section).join('').slice(0, 20_000)

export async function measureAgentTurns(folder: string): Promise<Figure[]> {
  const [service, idle] = await Promise.all([startAgentService(), startIdleProcess()])
  const measure = async (programs: ChatPrograms) => {
    const { ours, host } = programs
    const record = { name: 'Stand-in', apiKey: 'k', sdkBaseURL: service.url, models: [{ id: 'lantern' }] }
    await ours.evaluate((record) => SIVU.agent.createService(record), record)
    await ours.evaluate(steps.showChats)
    await timeTurn(programs, service.play({ text: ANSWER })) // The first turn imports the SDK and copies the skills.
    // These results are dropped. The reported standstill is read at the very end, after the
    // stopped turn.
    await Promise.all([host, idle].map(longestStandstill))

    // With a limit of 1 the reply stays small, although the library has 5,000 documents.
    const listing: Step = { tools: [['mcp__sivu_docs__doc_list', { limit: 1 }]] }
    const firstPiece = await compareTurns(programs, service, [])
    // Twenty steps with one call each, so the model is asked again after every call. They share
    // one object.
    const toolCalls = await compareTurns(programs, service, Array(20).fill(listing))
    // `watchAnswer` asks in whatever chat is open, so the long answer needs a new one first.
    await ours.evaluate(steps.startNewChat)
    const long = await watchAnswer(programs, service.play({ text: LONG_ANSWER, pauseMs: 3 }))
    return [
      ratio('From Enter to the first piece', firstPiece.ours, 1.2, 'a bare turn', firstPiece.bare),
      ratio('A turn of 20 small tool calls', toolCalls.ours, 1.25, 'with empty tools', toolCalls.bare),
      ...frameFigures(long),
      await measureStop(programs, service),
      await standstillFigure(host, idle),
    ]
  }
  try {
    return await withChatPrograms(folder, writeUserData, measure, {
      env: { HOME: folder, NODE_OPTIONS: heartbeat },
    })
  } finally {
    // `withChatPrograms` ends its own programs. The service and the idle process were started
    // here, so they are ended here, also after a failure.
    service.stop()
    idle.kill()
  }
}

function writeUserData(userData: string) {
  // The header alone is enough, as the turns list documents but don't read them.
  const pdf = Buffer.from('%PDF-')
  writeLibrary(
    userData,
    Array.from({ length: DOCUMENTS }, (_, index) => ({ name: `paper-${index}`, pdf })),
  )
  const skills = new Folder(join(userData, 'agent-skills'))
  for (let index = 0; index < USER_SKILLS; index++) {
    // Each skill has about 3,600 characters of text, nine for each of the 400 repetitions.
    skills.write({
      [`skill-${index}/SKILL.md`]: `---\nname: skill-${index}\ndescription: Sums up\n---\n${'Read on. '.repeat(400)}`,
      [`skill-${index}/.sivu-skill.json`]: { source: 'user', mode: 'import' },
    })
  }
}

/** Medians of the time until the answer that follows the given steps begins. */
async function compareTurns(programs: ChatPrograms, service: AgentServiceStandIn, before: Step[]) {
  // Both sides send the same question, by which the service plays the same steps for them.
  const script = service.play(...before, { text: ANSWER })
  const ours: number[] = []
  const bare: number[] = []
  for (let run = 0; run < RUNS; run++) {
    // The two sides take turns within each run, so a slow phase of the machine doesn't hit only
    // one of them.
    ours.push(await timeTurn(programs, script))
    // Checked between the two turns, while the results are still those of the application. A tool
    // that fails may answer sooner than one that works and would make the figure look better.
    const failed = service.toolResults().find(({ text, isError }) => isError || text.includes('"error"'))
    if (failed) throw new Error(`A tool call failed: ${failed.text}`)
    bare.push(await timeBareTurn(programs.userData, service.url, script))
  }
  return { ours: median(ours), bare: median(bare) }
}

/**
 * Both times come from the clock of the window: asked at 1,000 and shown at 1,450 gives 450 ms.
 * The new chat is essential, because in the old one `awaitText` would find the previous answer at
 * once. Waiting for idle at the end lets the next turn send its question.
 */
async function timeTurn({ ours }: ChatPrograms, question: string): Promise<number> {
  await ours.evaluate(steps.startNewChat)
  const asked = await ours.evaluate(steps.ask, question)
  const shown = await ours.evaluate(steps.awaitText, ANSWER)
  await ours.evaluate(steps.awaitIdle)
  return shown - asked
}

async function measureStop({ ours, host }: ChatPrograms, service: AgentServiceStandIn): Promise<Figure> {
  await ours.evaluate(steps.startNewChat)
  // The service sends the text and then leaves the answer open, so the turn is still running when
  // Stop is pressed.
  await ours.evaluate(steps.ask, service.play({ text: ANSWER, end: 'hang' }))
  await ours.evaluate(steps.awaitText, ANSWER)
  // The ids have to be collected before Stop, as processes that have ended can't be found below
  // the host any more.
  const processIds = agentProcessesOf(host.pid ?? 0)
  const stopped = await ours.evaluate(steps.stopAnswer)
  while (processIds.some(isRunning)) await wait(5)
  // `stopped` was taken in the window, so both ends need `Date.now()`. `performance.now()` counts
  // from a different start in each process. Looking every 5 ms makes the value late by about that
  // much.
  const value = Date.now() - stopped
  return {
    what: 'From Stop until the process is gone',
    value,
    unit: 'ms',
    limit: 1500,
    bare: { what: 'nothing', value: 0 },
  }
}

// Runs the turns of the agent, and maps them to the `signalId` by which a window refers to them.
import { onShutdown } from '../../host'
import { AgentRunner } from './agent-runner'

export { mayBeCausedByRecord } from './failures'
export { removeOtherRecords, removeSessionRecord } from './session-records'
export * from './signals'
export type * from './types'

export const agentRunner = new AgentRunner()

onShutdown(() => agentRunner.dispose())

// Runs the turns of the agent, and ties them to the keys by which windows know them.
import { onShutdown } from '../../host'
import { AgentRunner } from './agent-runner'

export { isResumeFailure } from './failures'
export * from './signals'
export type * from './types'

export const agentRunner = new AgentRunner()

onShutdown(() => agentRunner.dispose())

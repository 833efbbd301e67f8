// Prepares what is needed to start the agent: its SDK, a runtime and an environment.
import { once } from 'es-toolkit'
import { HttpsProxyAgent } from 'https-proxy-agent'
import { appLogger, resolveProxyAgent } from '../../host'
import type { AgentProvider } from '../services/services'
import { buildAgentEnv } from './environment'
import { findPythonRuntime, resolveNodeRuntime } from './runtimes'
import { loadAgentSdk, resolveClaudeCliPath } from './sdk'

export { AgentProcess } from './agent-process'
export type { AgentSdk } from './sdk'

export type AgentLaunch = Awaited<ReturnType<typeof prepareLaunch>>

/** The search for Python is skipped when the agent has no shell to run it in. */
export async function prepareLaunch(provider: AgentProvider, hasShell: boolean) {
  const [{ sdk, nodeExecutable, claudeCliPath }, python, proxyAgent] = await Promise.all([
    loadRuntime(),
    hasShell ? findPythonRuntime() : undefined,
    resolveProxyAgent(),
  ])
  const env = buildAgentEnv({
    provider,
    nodeExecutable,
    pythonExecutable: python?.executable,
    httpProxyUrl: proxyAgent instanceof HttpsProxyAgent ? proxyAgent.proxy.href : undefined,
  })
  return { sdk, nodeExecutable, claudeCliPath, env }
}

const loadRuntime = once(async () => {
  const [sdk, node] = await Promise.all([loadAgentSdk(), resolveNodeRuntime()])
  const claudeCliPath = resolveClaudeCliPath()
  appLogger.info('[agent] resolved Claude runtime', { ...node, claudeCliPath })
  return { sdk, nodeExecutable: node.executable, claudeCliPath }
})

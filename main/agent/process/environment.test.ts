/*
 * Builds the agent's environment from a made-up inherited one, so the variables of the machine
 * that runs the test play no part.
 */
import { expect, test } from 'vitest'
import { buildAgentEnv } from './environment'

const provider = {
  id: 'own',
  name: 'Own',
  apiBaseUrl: 'http://llm.localhost:1',
  model: 'lantern',
  apiKey: '',
}

test("the host's accounts and proxies don't reach the agent, and a service without a key needs no login", () => {
  const inherited = {
    ANTHROPIC_API_KEY: 'secret',
    ANTHROPIC_CUSTOM_HEADERS: 'secret',
    CLAUDECODE: 'secret',
    SIVU_API_KEY: 'secret',
    https_proxy: 'secret',
    no_proxy: 'secret',
    CLAUDE_AGENT_SDK_CLIENT_APP: 'own/2',
    LANG: 'fi',
  }
  // CLAUDE_AGENT_SDK_CLIENT_APP is first blanked with the other CLAUDE names and then set again
  // from the inherited value. Given a proxy URL, the inherited no_proxy is dropped.
  const env = buildAgentEnv({ provider, nodeExecutable: 'node', httpProxyUrl: 'http://proxy:1/', inherited })
  expect(Object.values(env)).not.toContain('secret')
  expect(env).toMatchObject({
    CLAUDE_AGENT_SDK_CLIENT_APP: 'own/2',
    LANG: 'fi',
    ANTHROPIC_AUTH_TOKEN: 'none',
    HTTPS_PROXY: 'http://proxy:1/',
    NO_PROXY: 'localhost,127.0.0.1,::1,llm.localhost',
  })
})

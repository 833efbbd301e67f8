// The agent's reading tools, called as the runner calls them. The model's time and the agent's process are left out.
import { mkdtempSync } from 'node:fs'
import { join } from 'node:path'
import { runnerImport } from 'vite'
import buildHostPrograms from '../../../scripts/host-programs.mjs'
import type { Figure } from '../figure'

/** The host's modules read these variables when they load, so they get a module graph of their own. */
export async function measureAgentTools(folder: string): Promise<Figure[]> {
  await buildHostPrograms()
  const variables = {
    SIVU_DEV_SERVER: 'http://localhost',
    SIVU_USER_DATA: mkdtempSync(join(folder, 'tools-')),
  }
  Object.assign(process.env, variables)
  try {
    const { module } = await runnerImport<typeof import('./agent-tool-calls')>(
      './tests/bench/ai/agent-tool-calls.ts',
      {
        configFile: false,
        logLevel: 'warn',
      },
    )
    return await module.measureToolCalls(variables.SIVU_USER_DATA)
  } finally {
    for (const name of Object.keys(variables)) delete process.env[name]
  }
}

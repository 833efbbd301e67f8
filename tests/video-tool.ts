// The video tool by itself, from the archive that set-up has packed.
import { execFileSync } from 'node:child_process'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { runProcess } from '../main/platform'

/** Without it the tool's servers listen on all interfaces. */
const PRELOAD = pathToFileURL(resolve('node_modules/.cache/sivu/programs/video-tool-preload.mjs')).href
const HEADLESS_BROWSER = '/usr/lib/chromium/chromium-headless-shell'

export const headlessBrowser = { executablePath: HEADLESS_BROWSER }
export const toolArchive = resolve('resources/video-runtime/hyperframes-cli.zip')

export const unpackTool = (folder: string) =>
  execFileSync('7za', ['x', '-y', `-o${folder}`, toolArchive], { stdio: 'ignore' })

/** How one command of the tool is started. */
export const toolCommand = (folder: string, args: string[], project: string) => ({
  program: process.execPath,
  args: ['--import', PRELOAD, join(folder, 'node_modules/hyperframes/dist/cli.js'), ...args],
  options: {
    cwd: project,
    env: {
      ...process.env,
      HYPERFRAMES_BROWSER_PATH: HEADLESS_BROWSER,
      PRODUCER_HEADLESS_SHELL_PATH: HEADLESS_BROWSER,
      HYPERFRAMES_NO_TELEMETRY: '1',
      HYPERFRAMES_NO_UPDATE_CHECK: '1',
    },
  },
})

/** Returns the exit code and all output. */
export async function runTool(...command: Parameters<typeof toolCommand>) {
  const { program, args, options } = toolCommand(...command)
  const { code, stdout, stderr } = await runProcess(program, args, options)
  return { code, output: `${stdout}\n${stderr}` }
}

/*
 * Reports the state of the runtime's installation, and supplies the runtime to code that wants to
 * start the tool. The status is computed anew for each call and changes nothing, whereas readiness
 * is checked once, patches the tool's script and is then shared through one promise.
 */
import type { HyperframesRuntimeStatus } from '../../../bridge/video-projects'
import { isInstallingRuntime, patchCliBrowserOpen } from './install'
import {
  getRuntimeInstallDir,
  HYPERFRAMES_VERSION,
  type InstalledRuntime,
  resolveInstalledRuntime,
} from './installed-runtime'
import { hyperframesRuntimeUrls } from './runtime-package'

export function getHyperframesRuntimeStatus(): HyperframesRuntimeStatus {
  const installPath = getRuntimeInstallDir()
  const runtime = resolveInstalledRuntime(installPath)
  return {
    installed: runtime !== undefined,
    installing: isInstallingRuntime(),
    version: HYPERFRAMES_VERSION,
    packageUrl: hyperframesRuntimeUrls()[0] ?? '',
    installPath,
    ...(runtime && { cliPath: runtime.cliPath, browserPath: runtime.browserPath }),
  }
}

let check: Promise<InstalledRuntime> | undefined

/** Caches a success until the host ends. A failure isn't cached. */
export function ensureRuntimeReady(): Promise<InstalledRuntime> {
  // Callers that arrive during a check get the same promise, so the script isn't patched twice at
  // once. Clearing it on failure lets a call after an installation succeed.
  check ??= checkRuntime().catch((error) => {
    check = undefined
    throw error
  })
  return check
}

async function checkRuntime(): Promise<InstalledRuntime> {
  const runtime = resolveInstalledRuntime(getRuntimeInstallDir())
  if (!runtime) throw new Error(`请先安装 Hyperframes CLI 运行时 ${HYPERFRAMES_VERSION}。`)
  // Awaited before the runtime is handed out, so that no caller starts the script while it is
  // being patched.
  await patchCliBrowserOpen(runtime.cliPath)
  return runtime
}

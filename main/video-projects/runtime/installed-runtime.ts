// Finds the installed copy of the video tool, and checks whether it can be used.
import { accessSync, constants, existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { getAppPaths, writeJson } from '../../host'
import { hyperframesDesktop } from '../desktop'

export const HYPERFRAMES_VERSION = '0.5.3'
export const runtimeVersion = `hyperframes-${HYPERFRAMES_VERSION}-20260509`

export interface InstalledRuntime {
  root: string
  cliPath: string
  browserPath: string
}

export const getRuntimeInstallDir = () => join(getAppPaths().aiPlugin.path, 'hyperframes-cli', runtimeVersion)

/** Returns undefined unless the folder contains this version completely, and there is a browser for it. */
export function resolveInstalledRuntime(root: string): InstalledRuntime | undefined {
  const cliPath = findCliScript(root)
  const browserPath = findHeadlessBrowserPath(root)
  const isUsable = cliPath && browserPath && readRuntimeMarker(root) === runtimeVersion
  return isUsable ? { root, cliPath, browserPath } : undefined
}

const SCRIPT = 'node_modules/hyperframes/dist/cli.js'

/** Returns "" when there is none. */
export function findCliScript(root: string): string {
  const paths = [SCRIPT, `node_modules/.pnpm/hyperframes@${HYPERFRAMES_VERSION}/${SCRIPT}`]
  return paths.map((path) => join(root, path)).find(existsSync) ?? ''
}

const MAC_BROWSER =
  '.cache/hyperframes/chrome/chrome-headless-shell/mac_arm-131.0.6778.85/chrome-headless-shell-mac-arm64/chrome-headless-shell'

/** The script of that name on the search path isn't used, because it would start the browser as its child. */
const DEBIAN_BROWSER = '/usr/lib/chromium/chromium-headless-shell'

/**
 * Returns "" when there is none. The window's browser is the last choice, because the tool has to start it twice and
 * takes screenshots, which is slower.
 */
export function findHeadlessBrowserPath(root: string): string {
  const isMacPackage = process.platform === 'darwin' && process.arch === 'arm64'
  const own = isMacPackage ? [join(root, MAC_BROWSER)] : []
  return [...own, DEBIAN_BROWSER].find(isExecutable) ?? findWindowBrowser()
}

function findWindowBrowser(): string {
  try {
    const { browserProgram } = hyperframesDesktop().platform
    assertExecutable(browserProgram)
    return browserProgram
  } catch {
    return ''
  }
}

export function isExecutable(path: string): boolean {
  try {
    assertExecutable(path)
    return true
  } catch {
    return false
  }
}

const assertExecutable = (path: string) => accessSync(path, constants.X_OK)

const markerPath = (root: string) => join(root, 'sivu-runtime.json')

/** Returns "" when the marker is missing or unreadable. */
export function readRuntimeMarker(root: string): string {
  try {
    return JSON.parse(readFileSync(markerPath(root), 'utf8')).runtimeVersion || ''
  } catch {
    return ''
  }
}

export const writeRuntimeMarker = (root: string) => {
  const { platform, arch } = process
  const installedAt = new Date().toISOString()
  const marker = { runtimeVersion, hyperframesVersion: HYPERFRAMES_VERSION, platform, arch, installedAt }
  return writeJson(markerPath(root), marker, 2)
}

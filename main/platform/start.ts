import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Browser, isHeadlessHere } from './chromium/browser'
import type { Platform, PlatformOptions } from './types'

/** The browser takes longest to start, so it starts before the rest of the platform's code is loaded. */
export async function startPlatform(options: PlatformOptions): Promise<Platform> {
  const browser = startBrowser(options)
  browser.catch(() => {}) // Opening a window throws the error.
  const { createPlatform } = await import('./create-platform')
  return createPlatform(options, browser)
}

/** Starts the process at once. Rejects when that fails. */
async function startBrowser({ profileFolder, useGpu, themeSource }: PlatformOptions): Promise<Browser> {
  askWhereToSaveDownloads(profileFolder)
  const port = process.env.SIVU_DEBUG_PORT
  const recording = process.env.SIVU_MICROPHONE
  const browser = new Browser({
    profileFolder,
    isHeadless: isHeadlessHere(),
    isDark: themeSource === 'dark',
    args: [
      '--no-startup-window',
      '--enable-unsafe-extension-debugging', // allows the host to load the folder of pages
      '--class=sivu',
      ...(useGpu ? [] : ['--disable-gpu']),
      ...(port ? [`--remote-debugging-port=${port}`] : []),
      // The permission is still needed, as for a real microphone.
      ...(recording
        ? ['--use-fake-device-for-media-stream', `--use-file-for-fake-audio-capture=${recording}%noloop`]
        : []),
    ],
  })
  await browser.started
  return browser
}

/** Our windows can't show running downloads, so the user would not know where a file was saved without being asked. */
function askWhereToSaveDownloads(profileFolder: string) {
  const preferences = join(profileFolder, 'Default', 'Preferences')
  if (existsSync(preferences)) return
  mkdirSync(join(profileFolder, 'Default'), { recursive: true, mode: 0o700 })
  writeFileSync(preferences, JSON.stringify({ download: { prompt_for_download: true } }))
}

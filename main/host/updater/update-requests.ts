/*
 * Connects the update requests of a window to one `Updater`, which holds the state between check,
 * download and installation and reports through `update-status`. A failed check or download is
 * answered with an object that holds the message, so the request itself doesn't reject. The silent
 * check goes past the `Updater` and asks for the latest release directly.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { messageOf } from '../../../base/values'
import { isNewerVersion } from '../../../base/versions'
import { appLogger } from '../diagnostics/logger'
import { application } from '../diagnostics/system'
import { onShutdown, requestRelaunch } from '../lifecycle/shutdown'
import { releaseApiUrl } from '../network/endpoints'
import { hostProgramPath } from '../paths'
import { push } from '../push'
import type { RequestGroup } from '../requests'
import { hasFailed, removeAbandonedVersions } from './installed-versions'
import { fetchLatestRelease, hasReleaseRepository } from './releases'
import { Updater } from './updater'

const RETRY_DELAY_MS = 1000
const CLEAN_UP_DELAY_MS = 60_000 // Deleting files would slow down the start.

export const setupAutoUpdater: RequestGroup = ({ window }) => {
  const updater = new Updater({
    report: (status) => push(window, 'update-status', status),
    // Only asks for the relaunch. The try-version program then starts the version in `folder`
    // after this host has ended.
    quitInto: (folder) => requestRelaunch([hostProgramPath('try-version'), folder]),
  })
  onShutdown(() => updater.cancelDownload())
  // The timer is unreferenced, so it doesn't keep the process alive when the host ends within the
  // first minute.
  setTimeout(() => {
    removeAbandonedVersions().catch((error) => appLogger.warn('Old installations were not removed:', error))
  }, CLEAN_UP_DELAY_MS).unref()
  const failureAs = (message: string) => (error: unknown) => ({ message, error: messageOf(error) })

  return {
    'app.checkForUpdates': () => updater.check().catch(failureAs('自动更新网络错误')),
    'silent-check-for-updates': checkSilently,
    async 'retry-update-check'() {
      console.log('Retrying update check after clearing cache...')
      // The cache must be empty before the new check begins, so both this and the delay are
      // awaited.
      await updater.clearCache()
      await wait(RETRY_DELAY_MS)
      return updater.check().catch(failureAs('重试更新检查失败'))
    },
    'start-update': () =>
      updater
        .download()
        .catch((error) => ({ status: 'error', ...failureAs('更新下载失败')(error) }) as const),
    'cancel-download': () => updater.cancelDownload(),
    'quit-and-install': () =>
      updater.install().catch((error) => console.error('Quit and install error:', error)),
  }
}

/** Pushes no status, and doesn't change which release the updater would download. */
async function checkSilently(): Promise<boolean> {
  // Without a repository `fetchLatestRelease` would throw, and each silent check would log an
  // error.
  if (!hasReleaseRepository) return false
  console.log('[Updater][release-api-request]', { source: 'github', releaseApiUrl, mode: 'silent' })
  try {
    // Undefined for a draft, a pre-release or an unusable tag, which here counts as no update.
    const remote = (await fetchLatestRelease())?.info.version
    if (!remote) {
      console.log('No release info found from current repository')
      return false
    }
    // With 1.9.0 running and 2.0.0 marked as failed, 2.0.0 gives false and 2.0.1 gives true,
    // because the mark covers only its own version and older ones.
    const hasUpdate = isNewerVersion(remote, application.version) && !hasFailed(remote)
    console.log(
      `Current repository version check: current=${application.version}, remote=${remote}, hasUpdate=${hasUpdate}`,
    )
    return hasUpdate
  } catch (error) {
    console.error('Silent check failed for current repository:', error)
    return false
  }
}

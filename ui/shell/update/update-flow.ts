// The state of the update dialog, and the actions of its buttons.
import { makeObservable, observableRef, runInAction } from 'mobx'
import { eventBus } from '../../common/events'
import { storeMessage } from '../../common/texts'
import type { UpdateError, UpdateInfo, UpdateManager, UpdateStatus } from '../../common/update-manager'
import { confirm, toast } from '../../kit'
import { session } from '../../library'
import { describeUpdateError } from './error-texts'

interface UpdateState {
  isOpen: boolean
  /** The version of the running application. */
  version: string
  step: 'offered' | 'downloading' | 'downloaded' | 'installing'
  percent: number
  info?: UpdateInfo
  error?: UpdateError
}

export class UpdateFlow {
  state: UpdateState = { isOpen: false, version: '', step: 'offered', percent: 0 }
  readonly #manager: UpdateManager
  /** Failures of the automatic check are not shown until the user has asked for something, since being offline is normal. */
  #hasUserActed = false

  constructor(manager: UpdateManager) {
    this.#manager = manager
    makeObservable(this, { state: observableRef })
  }

  /** Checks for updates once, and again whenever the user asks. Returns a function that stops listening. */
  start(): () => void {
    const disposers = [
      this.#manager.onUpdateStatus((status) => this.#receive(status)),
      eventBus.on('update:available', () => {
        this.#hasUserActed = true
        this.#check()
      }),
    ]
    this.#check()
    return () => {
      for (const dispose of disposers) dispose()
    }
  }

  close = () => this.#change({ isOpen: false })

  download = () => {
    this.#hasUserActed = true
    this.#change({ step: 'downloading', percent: 0 })
    this.#manager.startUpdate().catch(logFailure)
  }

  cancelDownload = () => {
    this.#change({ step: 'offered', isOpen: false })
    this.#manager.cancelDownload().catch(logFailure)
  }

  install = async () => {
    const question = {
      title: storeMessage('sivu755', '安装更新'),
      text: storeMessage('sivu5566', '正在运行的任务将被取消。'),
      action: storeMessage('sivu755', '安装更新'),
    }
    if (session.hasJobsAnywhere && !(await confirm(question))) return
    this.#change({ step: 'installing' })
    try {
      // The host closes the window without asking, so what can't be saved must stop the update here.
      await session.flush()
      if (session.isInDanger)
        throw new Error(storeMessage('sivu5436', '仍有内容未保存，或文件仍在导入。请稍后重试。'))
    } catch (error) {
      this.#change({ step: 'downloaded' })
      toast.error(storeMessage('sivu2783', '更新安装失败'), error)
      return
    }
    await this.#manager.quitAndInstall().catch(logFailure)
  }

  retry = () => {
    if (this.state.error?.kind === 'download') {
      this.#change({ error: undefined })
      return this.download()
    }
    this.#change({ error: undefined, isOpen: false })
    this.#manager.retryUpdateCheck().catch((error) => console.error('Retry failed:', error))
  }

  async #check() {
    try {
      this.#change({ version: await this.#manager.getCurrentVersion() })
      await this.#manager.checkForUpdates()
    } catch (error) {
      logFailure(error)
    }
  }

  #receive({ status, data }: UpdateStatus) {
    if (status === 'error' && data.kind === 'noRepository') this.#manager.hasReleases = false
    eventBus.emit('check:update:done', status)
    const { info, step, isOpen } = this.state
    switch (status) {
      case 'update-available':
        // A later check may find the release that is being downloaded or is ready to be installed.
        return this.#change({
          info: data,
          isOpen: true,
          error: undefined,
          step: data.version === info?.version ? step : 'offered',
        })
      case 'download-progress':
        return this.#change({ percent: data.percent ?? 0 })
      case 'update-downloaded':
        return this.#change({ step: 'downloaded' })
      case 'error':
        if (!isOpen && (this.#hasUserActed || isNewFailure(data))) toast.error(...describeUpdateError(data))
        return this.#change({ error: data, step: 'offered' })
    }
  }

  #change(change: Partial<UpdateState>) {
    runInAction(() => {
      this.state = { ...this.state, ...change }
    })
  }
}

const FAILED_UPDATE_KEY = 'sivu:failed-update'

/** A version that could not start was replaced by the old one without a notice. The first check tells the user, later ones don't. */
function isNewFailure({ kind, reason: version }: UpdateError): boolean {
  if (kind !== 'cannotStart' || localStorage.getItem(FAILED_UPDATE_KEY) === version) return false
  localStorage.setItem(FAILED_UPDATE_KEY, version)
  return true
}

const logFailure = (error: unknown) => console.warn('The updater did not reply:', error)

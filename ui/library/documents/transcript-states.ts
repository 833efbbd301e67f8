import { makeAutoObservable, runInAction } from 'mobx'
import { JobLimit } from '../../../base/job-limit'
import { customEvents, eventBus } from '../../common/events'
import type { Sivu } from '../../common/host'
import type { LibraryFileRecord } from '../../common/types'

/** "missing" means that the recording has no path, or that its transcript cannot be read. */
export type TranscriptStatus = 'checking' | 'ready' | 'needs_transcript' | 'missing'

/** Parallel reads are limited, since a transcript may be megabytes long. */
const MAX_READS = 8

/**
 * Knows which recordings have a transcript. Each is checked once, and again when the user asks.
 */
export class TranscriptStates {
  isChecking = false
  private readonly statuses = new Map<string, TranscriptStatus>()
  private readonly reads = new JobLimit(MAX_READS)

  constructor(private readonly host: Pick<Sivu, 'file'>) {
    makeAutoObservable<this, 'host' | 'reads'>(this, { host: false, reads: false })
  }

  /** Marks recordings as ready when they are transcribed. Returns a function that removes the listener. */
  followTranscriptions = () =>
    eventBus.on(customEvents.mediaTranscriptUpdated, ({ fileId }) => {
      if (fileId) this.set(fileId, 'ready')
    })

  statusOf = (fileId: string) => this.statuses.get(fileId)

  /** Checks the files whose state is not known yet. */
  async checkNew(files: readonly LibraryFileRecord[]) {
    await this.check(files.filter(({ fileId }) => !this.statuses.has(fileId)))
  }

  async check(files: readonly LibraryFileRecord[]) {
    const media = files.filter(({ classify }) => classify === 'media')
    if (!media.length) return
    this.isChecking = true
    for (const { fileId } of media) this.statuses.set(fileId, 'checking')
    await Promise.all(
      media.map(async (file) => this.set(file.fileId, await this.reads.run(() => this.read(file)))),
    )
    runInAction(() => {
      this.isChecking = [...this.statuses.values()].includes('checking')
    })
  }

  private set(fileId: string, status: TranscriptStatus) {
    this.statuses.set(fileId, status)
  }

  private async read({ path, workspaceId }: LibraryFileRecord): Promise<TranscriptStatus> {
    if (!path) return 'missing'
    try {
      const { transcriptInfo } = await this.host.file.readFileData(path, 'transcriptInfo', workspaceId)
      return Array.isArray(transcriptInfo) && transcriptInfo.length ? 'ready' : 'needs_transcript'
    } catch (error) {
      console.warn(`The transcript of ${path} cannot be read:`, error)
      return 'missing'
    }
  }
}

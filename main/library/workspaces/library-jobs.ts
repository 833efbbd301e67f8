// A backup, a restore and a sync each read or rewrite a whole library, so only one of them runs on it at a time.
import { resolve } from 'node:path'
import { CodedError } from '../../../base/errors/coded-error'

export type LibraryJob = 'backup' | 'restore' | 'sync' | 'deletion'

class LibraryBusyError extends CodedError<'libraryBusy'> {
  constructor(library: string, runningJob: LibraryJob) {
    super(
      'libraryBusy',
      {},
      { message: `A ${runningJob} of "${library}" is still running. Try again when it has ended.` },
    )
  }
}

const runningJobs = new Map<string, LibraryJob>()

/** Throws a `LibraryBusyError` instead of waiting when the library has a job already. */
export async function runLibraryJob<T>(library: string, job: LibraryJob, work: () => Promise<T>): Promise<T> {
  const key = resolve(library)
  const running = runningJobs.get(key)
  if (running) throw new LibraryBusyError(library, running)
  runningJobs.set(key, job)
  try {
    return await work()
  } finally {
    runningJobs.delete(key)
  }
}

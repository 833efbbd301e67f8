/*
 * Sets up a loaded subtitle session for tests, with a library in memory behind a fake host. The
 * given parts are put into the library before the session is hydrated, so they act as data that
 * was stored earlier. The result exposes each layer, which lets a test drive the session, inspect
 * the host's requests and read back what was stored. The cue helper writes its second as one
 * digit, so it suits seconds 0 to 8: 9 would end at '00:00:010'.
 */
import { observable, runInAction } from 'mobx'
import type { TranscriptItem } from '../../../base/subtitles/types'
import type { FileTaskState } from '../../common/task-types'
import { type Answers, fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import { createLibraryStores } from '../../library'
import { WorkspaceSession } from '../../library/session'
import { MediaSubtitleStore } from '../session/media-subtitle-store'

export const FILE_ID = 'talk'
/**
 * Parts are keyed by workspace, path and name, so 'transcriptInfo' is found under
 * 'home/media/talk/talk.mp4:transcriptInfo'.
 */
const PATH = '/media/talk/talk.mp4'

/** A cue that starts at the given second and lasts one second. */
export const cue = (second: number, text: string): TranscriptItem => ({
  timestamps: { from: `00:00:0${second},000`, to: `00:00:0${second + 1},000` },
  text,
})

/** Opens a recording with the given parts over a host in memory, and returns its loaded session. */
export async function openRecording(
  parts: Record<string, unknown> = {},
  answersOf?: (library: FakeLibrary) => Answers,
) {
  const library = new FakeLibrary('home', 'other')
  library.addFiles('home', { fileId: FILE_ID, path: PATH, ext: '.mp4', name: 'talk', classify: 'media' })
  for (const [name, content] of Object.entries(parts)) library.parts.set(`home${PATH}:${name}`, content)
  // A test's own answers are spread last, so they win over the library's answer to the same
  // request.
  const { host, requests } = fakeHost({ ...library.answers, ...answersOf?.(library) })
  const workspaceSession = new WorkspaceSession({ next: async () => {}, skip() {} })
  const stores = createLibraryStores(host, workspaceSession)
  // The array is observable but its items aren't converted, so a task that a test adds keeps its
  // identity. Changes to the list are noticed, changes inside a task are not.
  const tasks = observable.array<FileTaskState>([], { deep: false })
  const pluginStore = {
    getFileTasksByFileId: (fileId: string) => tasks.filter((task) => task.fileId === fileId),
    cancelFileTask: async (batchId: string) => {
      // Cancelling a batch removes its tasks from the shared array, so observers see it in the
      // same way as a task that a test removes.
      runInAction(() => tasks.replace(tasks.filter((task) => task.batchId !== batchId)))
    },
  }
  const store = new MediaSubtitleStore({ host, pluginStore, ...stores }, workspaceSession)
  await workspaceSession.enter()
  const session = await store.hydrateFile(FILE_ID)
  if (!session) throw new Error('The recording has no session')
  return {
    store,
    session,
    tasks,
    library,
    host,
    requests,
    workspaceSession,
    ...stores,
    // Reads from the library rather than the session, so a test checks what was really written and
    // not just what is in memory.
    stored: (name: string) => library.parts.get(`home${PATH}:${name}`),
  }
}

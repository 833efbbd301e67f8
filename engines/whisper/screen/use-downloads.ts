/*
 * Keeps the state of model downloads for the screen. Requests go out through the preload bridge,
 * while progress and results come back as pushes, which are matched to a model by its id. A
 * finished or cancelled download leaves the record, whereas a failed one stays with its error
 * until it is started again or another push replaces it.
 */
import { omit } from 'es-toolkit'
import { useEffect, useEffectEvent, useState } from 'react'
import { succeeded, useScreen } from '../../common/screen'

type Reply<Fields = unknown> = Promise<{ success: boolean; error?: { message?: string } } & Fields>

interface Push {
  type: string
  data: { modelValue: string; taskId: string; percentage: number; error: string }
}

/** The part of the window's bridge that this screen calls. */
export interface Preload {
  plugin: {
    downloadWhisperModel(model: { value: string; downloadLink: string }): Reply<{ taskId: string }>
    cancelWhisperModelDownload(taskId: string, fileName: string): Reply
    deleteWhisperModel(fileName: string): Reply
    moveWhisperModels(folder: string): Reply
  }
  setting: { changeSetting(key: 'whisper', value: { path: string }): Promise<unknown> }
  handleMessage(handler: (event: unknown, push: Push) => void, key: string): void
  removeHandler(key: string): void
}

export type Download =
  { state: 'running'; taskId: string; percentage: number } | { state: 'failed'; error: string }

const HANDLER_KEY = 'WhisperScreenDownloads'

/** The downloads by model id. A download continues when the screen closes, and reappears with its next push. */
export function useDownloads(onCompleted: () => void) {
  const { preload } = useScreen<Preload>()
  const [downloads, setDownloads] = useState<Record<string, Download>>({})
  // Builds on the latest state, so that several pushes before the next render don't undo each
  // other.
  const set = (id: string, download?: Download) =>
    setDownloads((all) => (download ? { ...all, [id]: download } : omit(all, [id])))

  // An effect event sees the current `onCompleted` without the handler being registered again at
  // each render.
  const onPush = useEffectEvent(({ type, data }: Push) => {
    if (!type.startsWith('model-download:')) return
    const { modelValue, taskId, percentage, error } = data
    if (type.endsWith(':progress')) return set(modelValue, { state: 'running', taskId, percentage })
    if (type.endsWith(':failed')) return set(modelValue, { state: 'failed', error })
    // Any other push with this prefix counts as completion: the entry goes, and the caller can
    // read the list again.
    set(modelValue)
    onCompleted()
  })
  useEffect(() => {
    preload.handleMessage((_event, push) => onPush(push), HANDLER_KEY)
    return () => preload.removeHandler(HANDLER_KEY)
  }, [preload])

  return {
    downloads,
    async start(id: string, downloadLink: string) {
      const { taskId } = succeeded(await preload.plugin.downloadWhisperModel({ value: id, downloadLink }))
      // Shows the download at once, before the first push arrives.
      set(id, { state: 'running', taskId, percentage: 0 })
    },
    async cancel(id: string, taskId: string) {
      // The model's id also serves as the file name.
      succeeded(await preload.plugin.cancelWhisperModelDownload(taskId, id))
      set(id)
    },
  }
}

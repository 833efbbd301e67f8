// The main window's side of the quick-translate window.
import { reaction } from 'mobx'
import { useEffect } from 'react'
import { isRecord, textOf } from '../../../base/values'
import type { TextToTranslate } from '../../../bridge/translate-window'
import { customEvents, eventBus, useBusEvent } from '../../common/events'
import { host, hostChannel } from '../../common/host'
import { useStores } from '../../common/inject'
import { navigateToReader, tabsStore } from '../../navigation'

/** Opens the quick-translate window beside the pressed control, or sends the text to it when it is already open. */
export function showTranslateWindow(control: unknown, content: TextToTranslate) {
  const box = control instanceof Element ? control.getBoundingClientRect() : undefined
  const { availLeft = 0, availTop = 0 } = screen as { availLeft?: number; availTop?: number }
  hostChannel.send('show-translate-window', {
    windowId: host.app.getCurrentWindowId(),
    sourceX: Math.floor(box?.right ?? innerWidth / 2),
    sourceY: Math.floor(box?.top ?? innerHeight / 4),
    workArea: { left: availLeft, top: availTop, width: screen.availWidth, height: screen.availHeight },
    ...content,
  })
}

/**
 * Opens the quick-translate window for selections in readers, notifies it of changed sources and of the open file, and
 * opens the passages of its history in their reader.
 */
export function useTranslateWindow() {
  const { dataStore, pluginStore } = useStores()

  useBusEvent(customEvents.selectedText, ({ event, ...passage }) =>
    showTranslateWindow(isRecord(event) && event.currentTarget, {
      text: passage.text ?? '',
      curFile: dataStore.getFileData(passage.fileId),
      translateAnnotation: passage,
    }),
  )

  useBusEvent(customEvents.RendererMessage, ({ type, ipcData }) => {
    if (type !== 'from-translate-window' || !isRecord(ipcData)) return
    if (ipcData.type !== 'select-translate-annotation' || !isRecord(ipcData.data)) return
    const { fileId, annotation } = ipcData.data
    const file = dataStore.getFileData(textOf(fileId))
    if (file) void navigateToReader(file, { annotation: structuredClone(annotation) })
  })

  useEffect(() => {
    const refreshSources = () => pluginStore.notifyTranslateWindowRefreshSources()
    const disposers = [
      eventBus.on(customEvents.agentServicesUpdated, refreshSources),
      reaction(() => pluginStore.mainConfig, refreshSources),
      reaction(
        () => tabsStore.activeTab?.fileId,
        (fileId) => {
          const file = fileId ? dataStore.getFileData(fileId) : null
          if (file !== undefined) hostChannel.send('active-file', file)
        },
      ),
    ]
    return () => {
      for (const dispose of disposers) dispose()
    }
  }, [dataStore, pluginStore])
}

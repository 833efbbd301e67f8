/*
 * Draws the translate button of a document, or a progress gauge in its place while a translate
 * task of the file is active. The button opens a panel whose choices become calls on the shared
 * `PageTranslation` (select, show the original), on the stores (start, delete) and on the host
 * (export). Starting only creates a task; the control changes to the gauge once the plugin store
 * lists that task as active.
 */
import { Languages } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { host } from '../../common/host'
import { useStores } from '../../common/inject'
import { isTaskActive } from '../../common/task-types'
import { storeMessage, useText } from '../../common/texts'
import { languageLabel } from '../../common/translation-languages'
import type { LibraryFileRecord } from '../../common/types'
import { confirm, toast } from '../../kit'
import { arePagesTranslated, losesOtherPages } from '../../library'
import {
  CancelGauge,
  deletePdfTranslation,
  PanelButton,
  PdfTranslatePanel,
  type PdfTranslateParams,
} from '../../translation'
import type { PageTranslation } from './page-translation'

interface TranslateControlProps {
  file: LibraryFileRecord
  translation: PageTranslation
}

/**
 * Shows the progress of the running task, which may have been started elsewhere or in an earlier tab, and can stop it.
 */
export const TranslateControl = observer((props: TranslateControlProps) => {
  const t = useText()
  const { pluginStore } = useStores()
  // If several tasks are active, the first one found is the one shown and cancelled.
  const task = pluginStore.getFileTasksByFileId(props.file.fileId, 'translate').find(isTaskActive)
  if (task) {
    const { progress, batchId } = task
    const cancel = () => pluginStore.cancelFileTask(batchId)
    // A task can still be active at 100, for instance while its result is being stored, but it can
    // no longer be cancelled here.
    return <CancelGauge progress={progress} disabled={progress >= 100} onCancel={cancel} />
  }
  return (
    <PanelButton label={t('sivu321', '翻译')} icon={Languages}>
      {(close) => <Panel {...props} onClose={close} />}
    </PanelButton>
  )
})

const Panel = observer(({ file, translation, onClose }: TranslateControlProps & { onClose(): void }) => {
  const t = useText()
  const { pluginStore, translatesStore } = useStores()
  // In the `original` mode the panel still receives the language and provider of the entry, but no
  // `translateId`. Without an entry it receives no parameters at all.
  const { translateId = '', mode } = translation.selection ?? {}
  const entry = translation.entryOf(translateId)
  const lang = entry && { value: entry.lang, label: languageLabel(t, entry.lang) }
  const start = async (config: PdfTranslateParams) => {
    // A missing, zero or non-numeric count becomes undefined: '12' gives 12, while 0 and NaN give
    // undefined.
    const pagesCount = Number(file.pagesCount) || undefined
    const { translateContents } = translation
    const isTranslated = arePagesTranslated(translateContents, config, pagesCount)
    // Declining returns before `onClose`, so the panel stays open with the choices made in it.
    if (isTranslated && !(await confirmAgain(losesOtherPages(translateContents, config)))) return
    onClose()
    pluginStore.createBatchTask({ type: 'translate', files: [file], config })
  }
  return (
    <PdfTranslatePanel
      curFile={file}
      translateContents={translation.translateContents}
      translateParams={
        entry && { ...(mode !== 'original' && { translateId }), lang, pluginId: entry.provider }
      }
      startTranslate={start}
      switchView={(_, params) => {
        // The panel closes first and does not wait for the view to change. Without `params` the
        // original is shown.
        onClose()
        void (params
          ? translation.select({ translateId: params.translateId, mode: 'bilingual' })
          : translation.showOriginal())
      }}
      exportFile={(id, mode) =>
        exportTranslation(file, translation.entryOf(id)?.path[mode === 'bilingual' ? 'dual' : 'single'])
      }
      deleteTranslateContents={({ translateId: id }) =>
        deletePdfTranslation(host, translatesStore, file, id).catch((error) =>
          toast.error(t('sivu2814', '无法删除译文'), error),
        )
      }
    />
  )
})

/**
 * Losing translated pages is the graver outcome, so its warning replaces the one about cost.
 */
const confirmAgain = (losesPages: boolean) =>
  confirm({
    title: storeMessage('sivu5449', '再次翻译？'),
    text: losesPages
      ? storeMessage('sivu5459', '此操作将替换已有译文，未选择的页面会恢复为原文。')
      : storeMessage('sivu5450', '所选页面中有一些已译为该语言。再次翻译可能会产生费用。'),
    action: storeMessage('sivu750', '重新翻译'),
  })

/**
 * Failures share one toast, with the reason as its detail. A result with neither `success` nor
 * `error` shows nothing.
 */
async function exportTranslation({ fileId, name, workspaceId }: LibraryFileRecord, path: string | undefined) {
  const fail = (reason: string) =>
    toast.error(storeMessage('sivu801', '未获取到有效的翻译内容，请检查文件是否只包含图片'), reason)
  if (!path) return fail(storeMessage('sivu802', '未找到文件'))
  // Slashes would read as folders in a file name: 'A/B.PDF' becomes 'A_B'.
  const plainName = name.replace(/\.pdf$/i, '').replace(/[\\/]/g, '_')
  // Takes the last part of the path and puts the readable name in place of the id: 'x/f1-dual.pdf'
  // with the id 'f1' becomes 'A_B-dual.pdf'. The replacement is a function because a string would
  // have patterns such as `$&` in the name expanded.
  const suggestedName = path.replace(/^.*[\\/]/, '').replace(fileId, () => plainName)
  const { success, error } = await host.exportFileDialog(path, { workspaceId, name }, suggestedName)
  if (success) toast.success(storeMessage('sivu5', '导出成功'))
  else if (error) fail(error)
}

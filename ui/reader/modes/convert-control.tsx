/*
 * Starts the conversion of a document to Markdown and shows how far it has come. An active task of
 * the file decides which of the two appears: the gauge while there is one, otherwise a button with
 * a panel. The configuration chosen in the panel becomes a new batch task, after a question if the
 * document already has a result.
 */
import { RingProgress, Tooltip } from '@mantine/core'
import { FileType } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { pagesInRanges } from '../../../base/pdf/page-selection'
import { useStores } from '../../common/inject'
import { hasParseResult } from '../../common/parse-result'
import { type FileTaskState, isTaskActive } from '../../common/task-types'
import { storeMessage, type TextPair, useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { confirm } from '../../kit'
import { hasPdfParsePlugin } from '../../plugins'
import { MineruPanel, PanelButton } from '../../translation'
import css from './modes.module.css'

const TO_MARKDOWN: TextPair = ['sivu511', '转 Markdown']
const STAGES: Record<number, TextPair> = {
  1: ['sivu139', '加载中'],
  2: ['sivu718', '转 Markdown 中'],
  3: ['sivu2177', '生成中'],
}

/** Converts the document to Markdown. */
export const ConvertControl = observer(({ file }: { file: LibraryFileRecord }) => {
  const t = useText()
  const { dataStore, pluginStore } = useStores()
  const task = pluginStore.getFileTasksByFileId(file.fileId, 'toMd').find(isTaskActive)
  if (task) return <ConvertGauge task={task} />
  // Checked after the task, so that a running conversion keeps its gauge even without a plugin
  // that can parse.
  if (!hasPdfParsePlugin(pluginStore)) return null
  return (
    <PanelButton label={t(...TO_MARKDOWN)} icon={FileType}>
      {(close) => (
        <MineruPanel
          pagesCount={Number(file.pagesCount) || undefined}
          startParse={async (config) => {
            // The given record may be older than the last conversion.
            const pagesCount = Number(file.pagesCount) || 0
            // With 3 of 10 pages chosen, 3 < 10 and the dialog warns of lost pages. An unknown
            // page count is 0 here, which no length is below, so the shorter warning appears.
            const losesPages = pagesInRanges(config.pageRanges ?? [], pagesCount).length < pagesCount
            // Refusing returns before `close()`, so the panel stays open and no task is created.
            if (hasParseResult(dataStore.getFileData(file.fileId)) && !(await confirmAgain(losesPages)))
              return
            close()
            pluginStore.createBatchTask({ type: 'toMd', files: [file], config })
          }}
        />
      )}
    </PanelButton>
  )
})

const confirmAgain = (losesPages: boolean) =>
  confirm({
    title: storeMessage('sivu5571', '再次转换？'),
    text: losesPages
      ? storeMessage('sivu5573', '此操作将替换现有的 Markdown，未选择的页面将不再包含在内。')
      : storeMessage('sivu5577', '此操作将替换现有的 Markdown。'),
    action: storeMessage('sivu535', '开始转 Markdown'),
  })

const ConvertGauge = observer(({ task: { progress, parseType = 0 } }: { task: FileTaskState }) => {
  const t = useText()
  // A task without `parseType` counts as 0, which has no entry in `STAGES`, and so gets the
  // general label.
  const stage = t(...(STAGES[parseType] ?? TO_MARKDOWN))
  return (
    <Tooltip label={stage}>
      <div className={css.gauge} role="progressbar" aria-label={stage} aria-valuenow={progress}>
        <RingProgress size={20} thickness={2} sections={[{ value: progress, color: 'var(--ink)' }]} />
        <span className={css.stage}>{stage}</span>
        <span>{Math.floor(progress)}%</span>
      </div>
    </Tooltip>
  )
})

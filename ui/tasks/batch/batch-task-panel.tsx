/*
 * Draws the dialog that turns a selection of library files and the options of a form into one
 * batch task. A BatchFiles object holds the chosen kind and the selected files, and the file list
 * beside the form works on the same object. The form of the current kind passes its config to
 * submit. From there the config goes through the check for a selection, the question about
 * repeated work and the creation of the task, and only a success finishes the selection and closes
 * the dialog.
 */
import { Input, SegmentedControl } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { describeError } from '../../common/errors/describe-error'
import { host } from '../../common/host'
import { useStores } from '../../common/inject'
import { storeMessage, useText } from '../../common/texts'
import { confirm, Dialog, toast } from '../../kit'
import { TranscriptStates } from '../../library'
import { BatchFileList } from './batch-file-list'
import { BatchFiles, type RepeatedWork } from './batch-files'
import { type BatchKind, type BatchType, batchKinds } from './batch-kinds'
import css from './batch-task-panel.module.css'

/** Draws the options of a kind and its submit button. */
export type BatchForm = (batch: { fileCount: number; submit(config: object): void }) => ReactNode

export interface BatchTaskPanelProps {
  open: boolean
  onOpenChange(open: boolean): void
  /** The forms come from areas that this one may not import. A kind is offered unless its form is undefined. */
  forms: Record<BatchType, BatchForm | undefined>
}

/** The dialog that starts one kind of work for many files at once. */
export const BatchTaskPanel = observer(function BatchTaskPanel({
  open,
  onOpenChange,
  forms,
}: BatchTaskPanelProps) {
  const t = useText()
  const stores = useStores()
  // The function given to useState runs once, so both objects last as long as the component. A
  // plain call would build new ones at each render and lose the selection.
  const [transcripts] = useState(() => new TranscriptStates(host))
  const [files] = useState(() => new BatchFiles(stores, transcripts, host))
  useEffect(() => transcripts.followTranscriptions(), [transcripts])
  const form = forms[files.type]
  const offered = (Object.keys(batchKinds) as BatchType[]).filter((type) => forms[type])
  // If the current kind has no form, the choice falls back to 'translate'. Until the effect has
  // run, form?.() draws nothing.
  useEffect(() => {
    if (!form) files.setType('translate')
  }, [form, files])

  // A ref changes at once, while state would change only with the next render, too late for a
  // second click.
  const isStarting = useRef(false)
  async function submit(config: object) {
    if (isStarting.current) return // The second half of a double click.
    isStarting.current = true
    // finally also frees the lock after a refused question or an error, so the user can submit
    // again.
    await start(config).finally(() => {
      isStarting.current = false
    })
  }

  async function start(config: object) {
    // The type and the kind are read before the first await, so that a switch of kind during the
    // question cannot mix the label of one kind with the type of another.
    const { type, selected, kind } = files
    if (!selected.length) return void toast.error(t('sivu330', '请先选择文件'))
    const repeated = await files.findRepeated({ ...config })
    if (repeated.count && !(await confirmRepeating(kind.repeated, repeated))) return
    const task = t(...kind.batchLabel)
    try {
      const name = `${task} - ${new Date().toLocaleString()}`
      stores.pluginStore.createBatchTask({ name, type, files: selected, config })
    } catch (error) {
      return void toast.error(t('sivu495', '创建任务失败'), describeError(error) || t('sivu7', '未知错误'))
    }
    const queued = t('sivu2184', '{{task}}已加入队列，共 {{count}} 个文件。', {
      task,
      count: selected.length,
    })
    toast.success(t('sivu2183', '已添加到批量任务'), queued)
    // The early returns above never get here, so they leave the dialog open with its selection.
    onOpenChange(false)
    files.finish()
  }

  function close() {
    files.reset()
    onOpenChange(false)
  }

  const typeLabel = t('sivu510', '任务类型')
  return (
    <Dialog opened={open} onClose={close} title={t('sivu505', '批量处理')} width={960}>
      <div className={css.sides}>
        <div className={css.options}>
          <Input.Wrapper label={typeLabel} labelElement="div">
            <SegmentedControl
              aria-label={typeLabel}
              fullWidth
              data={offered.map((value) => ({ value, label: t(...labelOf(value)) }))}
              value={files.type}
              onChange={(type) => files.setType(type as BatchType)}
            />
          </Input.Wrapper>
          {form?.({ fileCount: files.selected.length, submit })}
        </div>
        <BatchFileList files={files} />
      </div>
    </Dialog>
  )
})

/**
 * A kind without its own lossText shows its ordinary text even when parts would be lost, because
 * the default fills in. With count 3 and losesParts true, lossText is used and gets 3 as its
 * count.
 */
const confirmRepeating = (
  { title, text, lossText = text, action }: BatchKind['repeated'],
  { count, losesParts }: RepeatedWork,
) =>
  confirm({
    title: storeMessage(...title),
    text: storeMessage(...(losesParts ? lossText : text), { count }),
    action: storeMessage(...action),
  })

const labelOf = (type: BatchType): BatchKind['label'] => batchKinds[type].label

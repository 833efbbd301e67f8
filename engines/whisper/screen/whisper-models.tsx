/*
 * Lets the user download, cancel, delete and move the models for whisper.cpp. The list comes from
 * the `modelLists` operation and the running downloads from `useDownloads`; each row combines the
 * two by model id. The list doesn't follow changes by itself, so it is read again after a
 * download, a deletion or a move. Moving and downloading exclude each other through disabled
 * buttons.
 */
import { useRef, useState } from 'react'
import {
  Field,
  Note,
  Row,
  Section,
  SettingField,
  succeeded,
  useAction,
  useOperation,
  useScreen,
  useSettings,
  useText,
} from '../../common/screen'
import { DEFAULT_MODEL_BASE_URL, downloadLinkOf, type ListedModel, type ModelList } from '../model-list'
import { type Download, type Preload, useDownloads } from './use-downloads'

const MIB = 1024 * 1024

export function WhisperModels() {
  const t = useText()
  const { preload, pluginAPI } = useScreen<Preload>()
  const { settings, save } = useSettings<{ modelBaseUrl: string }>()
  const { data: list, error: listError, reload } = useOperation<ModelList>('modelLists')
  // A completed download reloads the list, which is what turns the row's button from "Download"
  // into "Delete".
  const { downloads, start, cancel } = useDownloads(reload)
  const { run, error } = useAction()
  // Separate from the action above, so that `isBusy` stands for a move alone. Starting or deleting
  // a model therefore doesn't show "Moving…" or disable the other rows.
  const moving = useAction()
  // A click on "Download" can end the editing of the address. The new address is then needed before it is stored.
  const editedBaseUrl = useRef<string>(undefined)
  // Failed downloads also stay in the record, so its size wouldn't tell whether the folder is in
  // use.
  const isDownloading = Object.values(downloads).some(({ state }) => state === 'running')

  function saveBaseUrl(modelBaseUrl: string) {
    // Set before the save starts, since a ref can be read at once, while `settings` has the new
    // address only after a later render.
    editedBaseUrl.current = modelBaseUrl
    return save({ modelBaseUrl })
  }
  async function remove({ id }: ListedModel) {
    succeeded(await preload.plugin.deleteWhisperModel(id))
    reload()
  }
  async function move() {
    const { path } = await pluginAPI.file.openFolder()
    // Without a chosen folder, nothing is moved or stored.
    if (!path) return
    succeeded(await preload.plugin.moveWhisperModels(path))
    // Stored only after the reply to the move has been checked, so that the setting doesn't point
    // to the new folder before the models are there.
    await preload.setting.changeSetting('whisper', { path })
    reload()
  }

  // Only one message is shown; errors of downloads and deletions come before those of moving and
  // loading the list.
  const failure = error || moving.error || listError
  return (
    <Section title={t(texts.title)} hint={t(texts.hint)}>
      {list && (
        <table style={{ tableLayout: 'fixed' }}>
          <tbody>
            {list.models
              .filter(({ engine }) => engine === 'whisper.cpp')
              .map((model) => (
                <ModelRow
                  key={model.id}
                  model={model}
                  download={downloads[model.id]}
                  disabled={moving.isBusy}
                  onDownload={() =>
                    run(() =>
                      start(
                        model.id,
                        downloadLinkOf(model.id, editedBaseUrl.current ?? settings.modelBaseUrl),
                      ),
                    )
                  }
                  onCancel={(taskId) => run(() => cancel(model.id, taskId))}
                  onDelete={() => run(() => remove(model))}
                />
              ))}
          </tbody>
        </table>
      )}
      {failure && <Note tone="danger">{failure}</Note>}
      <Row>
        <Field label={t(texts.folder)}>
          <input
            type="text"
            style={{ maxWidth: 'none' }}
            readOnly
            value={list?.folder ?? ''}
            title={list?.folder}
          />
        </Field>
        <button type="button" disabled={isDownloading || moving.isBusy} onClick={() => moving.run(move)}>
          {t(moving.isBusy ? texts.moving : texts.move)}
        </button>
      </Row>
      <SettingField
        label={t(texts.baseUrl)}
        value={settings.modelBaseUrl}
        placeholder={DEFAULT_MODEL_BASE_URL}
        onSave={saveBaseUrl}
      />
    </Section>
  )
}

/**
 * `download` is set only while a download runs or after it has failed. `onCancel` needs the task's
 * id, which is known only from a running download.
 */
interface ModelRowProps {
  model: ListedModel
  download?: Download
  disabled?: boolean
  onDownload(): void
  onCancel(taskId: string): void
  onDelete(): void
}

/**
 * A running download takes precedence over the status in the list, so its button is "Cancel";
 * after a failure, "Download" is offered again. `disabled` leaves "Cancel" usable. Sizes are
 * rounded up: 150,000,000 bytes are 143.05 MiB and appear as 144. A percentage of 0 becomes
 * undefined, which makes the browser show a bar without a known position.
 */
function ModelRow({ model, download, disabled, onDownload, onCancel, onDelete }: ModelRowProps) {
  const t = useText()
  const isDownloaded = model.status === 'downloaded'
  return (
    <tr>
      <td style={{ width: '38%' }}>
        {model.name}
        {download?.state === 'failed' && <Note tone="danger">{t(texts.failed(download.error))}</Note>}
      </td>
      <td>
        <span style={{ whiteSpace: 'nowrap' }}>{Math.ceil(model.size / MIB)} MiB</span>{' '}
        {isDownloaded && t(texts.downloaded)}
        {download?.state === 'running' && (
          <progress
            style={{ display: 'block', width: '100%' }}
            aria-label={model.name}
            max={100}
            value={download.percentage || undefined}
          />
        )}
      </td>
      <td style={{ width: 124, textAlign: 'end' }}>
        {download?.state === 'running' ? (
          <button type="button" onClick={() => onCancel(download.taskId)}>
            {t(texts.cancel)}
          </button>
        ) : isDownloaded ? (
          <DeleteButton disabled={disabled} onDelete={onDelete} />
        ) : (
          <button type="button" disabled={disabled} onClick={onDownload}>
            {t(texts.download)}
          </button>
        )}
      </td>
    </tr>
  )
}

/**
 * Asks for a second click, since a model takes long to download, and one that the user has added may not be available
 * again.
 */
function DeleteButton({ disabled, onDelete }: Pick<ModelRowProps, 'disabled' | 'onDelete'>) {
  const t = useText()
  // The question is withdrawn when the button loses focus, so a click much later can't delete by
  // surprise.
  const [isAsking, setIsAsking] = useState(false)
  return (
    <button
      type="button"
      disabled={disabled}
      style={{ color: isAsking ? 'var(--danger)' : undefined }}
      onBlur={() => setIsAsking(false)}
      onClick={() => (isAsking ? onDelete() : setIsAsking(true))}
    >
      {t(isAsking ? texts.confirmDelete : texts.delete)}
    </button>
  )
}

const texts = {
  title: { en: 'Whisper models', zh: 'Whisper 模型', zh_tw: 'Whisper 模型', ja: 'Whisper モデル' },
  hint: {
    en: 'They know many languages and run on this computer; larger ones are more accurate and slower. Without one, PocketSphinx gives a rough transcript of English.',
    zh: '它们支持多种语言，在本机运行；模型越大越准确，也越慢。没有模型时，PocketSphinx 只能粗略地转写英语。',
    zh_tw:
      '它們支援多種語言，在這台電腦上執行；模型越大越準確，也越慢。沒有模型時，PocketSphinx 只能粗略地轉寫英語。',
    ja: '多くの言語に対応し、このコンピューターで動作します。大きいモデルほど正確で、時間がかかります。モデルがない場合は、PocketSphinx が英語だけを大まかに書き起こします。',
  },
  download: { en: 'Download', zh: '下载', zh_tw: '下載', ja: 'ダウンロード' },
  downloaded: { en: 'Downloaded', zh: '已下载', zh_tw: '已下載', ja: 'ダウンロード済み' },
  cancel: { en: 'Cancel', zh: '取消', zh_tw: '取消', ja: 'キャンセル' },
  delete: { en: 'Delete', zh: '删除', zh_tw: '刪除', ja: '削除' },
  confirmDelete: { en: 'Really delete?', zh: '确定删除？', zh_tw: '確定刪除？', ja: '削除しますか？' },
  folder: { en: 'Model folder', zh: '模型文件夹', zh_tw: '模型資料夾', ja: 'モデルのフォルダー' },
  move: { en: 'Move…', zh: '移动…', zh_tw: '移動…', ja: '移動…' },
  moving: { en: 'Moving…', zh: '正在移动…', zh_tw: '正在移動…', ja: '移動中…' },
  baseUrl: { en: 'Download from', zh: '下载地址', zh_tw: '下載位址', ja: 'ダウンロード元' },
  // The texts mention "the address below", so the address field has to stay under the table.
  failed: (reason: string) => ({
    en: `The download failed (${reason}); check your connection and the address below.`,
    zh: `下载失败（${reason}），请检查网络连接和下方的下载地址。`,
    zh_tw: `下載失敗（${reason}），請檢查網路連線和下方的下載位址。`,
    ja: `ダウンロードに失敗しました（${reason}）。接続と下のダウンロード元を確認してください。`,
  }),
}

/*
 * Shows the folder, name and format of the output as three controlled fields. They hold no state
 * of their own: each value is read from the speech store and each change goes back through one of
 * its setters, after which the observer renders again. The store writes the top of the library as
 * an empty string and the select writes it as `ROOT`, so the folder is translated in both
 * directions.
 */
import { Select, TextInput } from '@mantine/core'
import { Folder } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { AudioFormat } from '../cached-speech'
import type { SpeechStore } from '../speech-store'
import css from './output-settings.module.css'

/** The option for the top of the library. No folder has this id. */
const ROOT = 'root'
/**
 * Limits what the user types. The browser doesn't shorten a value that is set by code, such as the
 * name of an imported file.
 */
const MAX_NAME_CHARS = 100

/** The folder, name and format of the audio file. */
export const OutputSettings = observer(function OutputSettings({ speech }: { speech: SpeechStore }) {
  const t = useText()
  const { workspaceStore } = useStores()
  const folders = workspaceStore.allFolderList.map(({ folderId, name }) => ({
    value: folderId,
    label: name || t('sivu106', '未命名'),
  }))
  // The keys are both the stored values and, in capitals, the labels: `wav` is shown as WAV. A
  // format is offered only if it has an entry here.
  const formats = {
    wav: t('sivu1236', '无损音质，文件较大'),
    mp3: t('sivu1237', '压缩格式，兼容性好'),
  }
  return (
    <section className={css.output} aria-label={t('sivu1519', '输出设置')}>
      <h3>{t('sivu1519', '输出设置')}</h3>
      <Select
        label={t('sivu1291', '输出文件夹')}
        placeholder={t('sivu1292', '选择输出文件夹')}
        leftSection={<Folder size={16} />}
        data={[{ value: ROOT, label: t('sivu1293', '根目录') }, ...folders]}
        value={speech.outputFolderId || ROOT}
        allowDeselect={false}
        onChange={(folderId) => speech.setOutputFolder(folderId === ROOT ? '' : (folderId ?? ''))}
      />
      <TextInput
        label={t('sivu225', '文件名')}
        placeholder={t('sivu1296', '输入音频文件名...')}
        maxLength={MAX_NAME_CHARS}
        value={speech.outputName}
        onChange={(event) => speech.setOutputName(event.currentTarget.value)}
      />
      <Select
        label={t('sivu388', '格式')}
        data={Object.keys(formats).map((value) => ({ value, label: value.toUpperCase() }))}
        comboboxProps={{ width: 240, position: 'bottom-end' }}
        renderOption={({ option }) => (
          <span className={css.format}>
            {option.label}
            <small>{formats[option.value as AudioFormat]}</small>
          </span>
        )}
        value={speech.fileFormat}
        allowDeselect={false}
        onChange={(format) => format && speech.setFileFormat(format as AudioFormat)}
      />
    </section>
  )
})

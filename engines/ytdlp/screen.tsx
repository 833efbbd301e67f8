/*
 * Shows the state of the engine in a table, and below it a field for the path of yt-dlp. Saving a
 * path stores the setting and then mounts the table anew.
 */
import { useState } from 'react'
import { defineScreen, EngineTable, Section, SettingField, useSettings, useText } from '../common/screen'

export default defineScreen(() => {
  const t = useText()
  const { settings, save } = useSettings<{ programPath: string }>()
  // Serves only as the table's key: React discards a component whose key has changed and mounts a
  // fresh one.
  const [saveCount, setSaveCount] = useState(0)
  async function saveProgramPath(programPath: string) {
    await save({ programPath })
    // Runs after the awaited save, so a save that fails leaves the table as it is.
    setSaveCount((count) => count + 1)
  }
  return (
    <>
      <EngineTable key={saveCount} />
      <Section title={t(texts.title)} hint={t(texts.hint)}>
        <SettingField label={t(texts.path)} value={settings.programPath} onSave={saveProgramPath} />
      </Section>
    </>
  )
})

const texts = {
  title: { en: 'Another yt-dlp', zh: '使用其他 yt-dlp', zh_tw: '使用其他 yt-dlp', ja: '別の yt-dlp を使う' },
  hint: {
    en: 'Sivu never downloads the program itself. Leave the path empty to use the one on the search path.',
    zh: 'Sivu 不会自行下载该程序。留空则使用搜索路径中的 yt-dlp。',
    zh_tw: 'Sivu 不會自行下載這個程式。留空則使用搜尋路徑中的 yt-dlp。',
    ja: 'Sivu がこのプログラムをダウンロードすることはありません。空欄の場合はパスの通った yt-dlp を使います。',
  },
  path: { en: 'Path of the program', zh: '程序路径', zh_tw: '程式路徑', ja: 'プログラムのパス' },
}

/*
 * Shows the settings of PDF translation: a field for extra instructions to the model, saved as
 * `prompt`, above the table of engines. Labels come from the table of texts at the end, in the
 * language that `useText` picks.
 */
import { defineScreen, EngineTable, Section, SettingField, useSettings, useText } from '../common/screen'

function PdfTranslationScreen() {
  const t = useText()
  const { settings, save } = useSettings<{ prompt: string }>()
  return (
    <>
      <Section title={t(texts.title)} hint={t(texts.hint)}>
        <SettingField
          label={t(texts.prompt)}
          value={settings.prompt}
          placeholder={t(texts.example)}
          rows={4}
          onSave={(prompt) => save({ prompt })}
        />
      </Section>
      <EngineTable />
    </>
  )
}

export default defineScreen(PdfTranslationScreen)

/**
 * Declared after the component, which reads it only while rendering. Code that runs as the module
 * loads, above this line, can't use it yet. `example` is just a placeholder and is not saved as a
 * prompt.
 */
const texts = {
  title: { en: 'Translation', zh: '翻译', zh_tw: '翻譯', ja: '翻訳' },
  hint: {
    en: 'You choose the AI service and the language when you translate a document.',
    zh: 'AI 服务和语言在翻译文档时选择。',
    zh_tw: 'AI 服務與語言會在翻譯文件時選擇。',
    ja: 'AI サービスと言語は、文書を翻訳するときに選びます。',
  },
  prompt: {
    en: 'Instructions for the model',
    zh: '给模型的附加要求',
    zh_tw: '給模型的附加指示',
    ja: 'モデルへの追加の指示',
  },
  example: {
    en: 'For example: Use a formal tone, and leave the names of people as they are.',
    zh: '例如：使用正式的语气，人名保留原文。',
    zh_tw: '例如：使用正式的語氣，人名保留原文。',
    ja: '例：です・ます調で訳し、人名は原文のままにしてください。',
  },
}

/*
 * Renders the source and target language dropdowns as one controlled field. The current pair comes
 * from the parent, and each pick goes back as a new pair in which the other language is kept.
 */
import { Select } from '@mantine/core'
import { translationLanguages } from '../../../base/translation/languages'
import { insidePanel } from '../../common/dropdowns'
import { useText } from '../../common/texts'
import { AUTO_LANG, type LanguageChoice, languageLabel } from '../../common/translation-languages'
import css from './form.module.css'

const codes = translationLanguages.map(({ code }) => code)

export function LanguagePair({
  value,
  onChange,
}: {
  value: LanguageChoice
  onChange(value: LanguageChoice): void
}) {
  const t = useText()
  // Mantine may report null for a cleared value; the guard drops it, so neither field loses its
  // language.
  const select = (field: keyof LanguageChoice, label: string, options: string[]) => (
    <Select
      className={css.grow}
      label={label}
      data={options.map((code) => ({ value: code, label: languageLabel(t, code) }))}
      value={value[field]}
      allowDeselect={false}
      comboboxProps={insidePanel}
      onChange={(code) => code && onChange({ ...value, [field]: code })}
    />
  )
  // `AUTO_LANG` is offered for the source alone.
  return (
    <div className={css.line}>
      {select('sourceLang', t('sivu1674', '源语言'), [AUTO_LANG, ...codes])}
      {select('targetLang', t('sivu715', '目标语言'), codes)}
    </div>
  )
}

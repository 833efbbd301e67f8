/*
 * Shows the chosen voice on a button that opens a popover with one row per voice. A row has two
 * buttons: one toggles the preview and leaves the popover open, the other selects the voice and
 * closes it. Only the open state lives here; the selection and the running preview belong to the
 * caller and come in through the props. The arrow keys move between the rows, while the popover
 * traps the focus and returns it on closing.
 */
import { Combobox, Input, InputBase, Popover, UnstyledButton } from '@mantine/core'
import { AudioLines, AudioWaveform, Volume2, VolumeX } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useId, useState } from 'react'
import { type LookUp, useText } from '../../common/texts'
import { IconButton, titleWhenCut } from '../../kit'
import {
  getVoiceCloneAssetGenderLabel,
  getVoiceCloneAssetLanguageLabel,
  type SpeechVoice,
} from './voice-assets'
import css from './voice-picker.module.css'

interface VoicePickerProps {
  /** The id of the element that labels the field. */
  labelledBy: string
  /**
   * When this is empty, a short notice replaces the whole field.
   */
  voices: SpeechVoice[]
  /**
   * Has to be an element of voices, not an equal copy: rows are compared with it by identity to
   * set aria-current and the initial focus.
   */
  selected: SpeechVoice | undefined
  onSelect(voice: SpeechVoice): void
  isPreviewing(voice: SpeechVoice): boolean
  onPreview(voice: SpeechVoice): void
}

/** Selects a voice, with a preview button for each. */
export const VoicePicker = observer(function VoicePicker(props: VoicePickerProps) {
  const { labelledBy, voices, selected, onSelect, ...preview } = props
  const t = useText()
  const triggerId = useId()
  const [isOpen, setOpen] = useState(false)
  // Stays below the hooks, since React needs the same hooks in every render, even when the list
  // becomes empty or is filled later.
  if (!voices.length) return <p className={css.none}>{t('sivu1629', '当前插件没有可用声音')}</p>
  return (
    <Popover
      opened={isOpen}
      onChange={setOpen}
      width="target"
      position="bottom-start"
      offset={4}
      trapFocus
      returnFocus
      withRoles={false} // With roles the button would lose its id.
    >
      <Popover.Target>
        <InputBase
          component="button"
          type="button"
          id={triggerId}
          aria-labelledby={`${labelledBy} ${triggerId}`} // The label includes the chosen voice.
          aria-haspopup="dialog"
          aria-expanded={isOpen}
          pointer
          leftSection={<VoiceIcon voice={selected} />}
          rightSection={<Combobox.Chevron />}
          rightSectionPointerEvents="none"
          onClick={() => setOpen(!isOpen)}
        >
          {selected ? (
            <span className={css.chosen} {...titleWhenCut}>
              {nameOf(selected)}
            </span>
          ) : (
            <Input.Placeholder>{t('sivu1307', '选择语音')}</Input.Placeholder>
          )}
        </InputBase>
      </Popover.Target>
      <Popover.Dropdown role="dialog" aria-labelledby={labelledBy} className={css.list} onKeyDown={moveFocus}>
        {voices.map((voice) => (
          <div key={voice.value} className={css.row}>
            <IconButton
              size="sm"
              label={voice.sourceType ? t('sivu1641', '试听原音') : t('sivu1299', '试听')}
              aria-pressed={preview.isPreviewing(voice)}
              onClick={() => preview.onPreview(voice)}
            >
              {preview.isPreviewing(voice) ? <VolumeX size={14} /> : <Volume2 size={14} />}
            </IconButton>
            <UnstyledButton
              className={css.voice}
              aria-current={voice === selected}
              data-autofocus={voice === selected || undefined}
              onClick={() => {
                onSelect(voice)
                setOpen(false)
              }}
            >
              <span {...titleWhenCut}>{nameOf(voice)}</span>
              {voice.sourceType && <small>{factsOf(voice, t)}</small>}
            </UnstyledButton>
          </div>
        ))}
      </Popover.Dropdown>
    </Popover>
  )
})

/**
 * A voice with a sourceType gets the icon for custom voices. Any other voice, and a missing
 * selection, gets the plain one.
 */
const VoiceIcon = ({ voice }: { voice?: SpeechVoice }) =>
  voice?.sourceType ? <AudioWaveform size={16} /> : <AudioLines size={16} />

const nameOf = ({ displayLabel, label }: SpeechVoice) => displayLabel ?? label

/**
 * Parts without a label are removed before joining, so no separator is left dangling.
 */
const factsOf = ({ language, gender }: SpeechVoice, t: LookUp) =>
  [
    t('sivu1635', '我的'),
    getVoiceCloneAssetLanguageLabel(language, t),
    getVoiceCloneAssetGenderLabel(gender, t),
  ]
    .filter(Boolean)
    .join(' · ')

function moveFocus(event: KeyboardEvent<HTMLElement>) {
  // Keys other than the two arrows give undefined and keep their usual effect.
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (!step) return
  // Keeps the arrow keys from scrolling the list as well.
  event.preventDefault()
  const voices = [...event.currentTarget.querySelectorAll<HTMLElement>(`.${css.voice}`)]
  // Compares whole rows, so the keys also work from a preview button: down from the preview in row
  // 0 focuses the voice in row 1. The movement doesn't wrap, as index -1 or one past the end finds
  // no element. If no row has the focus, place is -1 and down goes to the first voice.
  const place = voices.findIndex((voice) => voice.parentElement?.contains(document.activeElement))
  voices[place + step]?.focus()
}

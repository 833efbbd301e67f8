/*
 * Shows a voice card for each current speaker in dubbing mode, or one card for `speaker1`
 * otherwise, followed by the output settings and the generate button. The cards work on the
 * speaker store, but a removal goes through the speech store, which also passes the speaker's
 * paragraphs to another one.
 */
import { Button } from '@mantine/core'
import { AudioLines, Plus, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useText } from '../../common/texts'
import { IconButton } from '../../kit'
import { getSpeakerLabel } from '../speakers'
import type { SpeechStore } from '../speech-store'
import { VoiceConfig } from '../voices/voice-config'
import { OutputSettings } from './output-settings'
import css from './voice-pane.module.css'

/**
 * English, because a voice of another language gets a sentence of its own in `togglePreview`. The
 * cards of a dialogue say their key instead, such as "This is speaker2."
 */
const PREVIEW_TEXT = 'This is a voice synthesis demonstration.'

/** The pane for the speakers and the output, with the button that starts the generation. */
export const VoicePane = observer(function VoicePane({ speech }: { speech: SpeechStore }) {
  const t = useText()
  // A disabled button doesn't always come with a message: with a blank text, `canGenerate` is
  // false while `problem` can be empty.
  const { speakers, isDubbing, problem } = speech
  // Removal depends on the place in the list, not on the number in the key. With speakers 1, 2 and
  // 4, only `speaker4` at index 2 can go, and adding one appends `speaker3` behind it.
  return (
    <aside className={css.pane}>
      <div className={css.scroll}>
        {isDubbing ? (
          speakers.keys.map((key) => (
            <VoiceConfig
              key={key}
              speakers={speakers}
              speakerKey={key}
              previewText={`This is ${key}.`}
              title={getSpeakerLabel(key)}
              titleAction={
                speakers.canRemove(key) && (
                  <IconButton
                    size="sm"
                    label={t('sivu18', '删除')}
                    ignoresDoubleClick
                    onClick={() => speech.removeSpeaker(key)}
                  >
                    <Trash2 size={14} />
                  </IconButton>
                )
              }
            />
          ))
        ) : (
          <VoiceConfig speakers={speakers} speakerKey="speaker1" previewText={PREVIEW_TEXT} />
        )}
        {isDubbing && speakers.canAdd && (
          <Button size="xs" mt={-8} mb="xl" leftSection={<Plus size={14} />} onClick={speakers.add}>
            {t('sivu1561', '添加角色')}
          </Button>
        )}
        <OutputSettings speech={speech} />
      </div>
      <footer>
        {problem && <p role="status">{problem}</p>}
        <Button
          variant="filled"
          fullWidth
          leftSection={<AudioLines size={16} />}
          disabled={!speech.canGenerate}
          // The second click of a double click would start, and charge for, the same task again.
          onClick={({ detail }) => detail < 2 && speech.generate()}
        >
          {t('sivu1303', '生成')}
        </Button>
      </footer>
    </aside>
  )
})

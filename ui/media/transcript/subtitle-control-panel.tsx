/*
 * Offers a menu for the subtitle mode of a recording and for hiding the subtitles. The session's
 * subtitle state is the only source of what is checked, and each choice is persisted through the
 * store as a partial change, so the menu keeps no state. The button's icon follows the mode, and
 * its pressed state tells whether subtitles are shown.
 */
import { Menu } from '@mantine/core'
import { Captions, CaptionsOff, Check, Languages, type LucideIcon, Rows2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { MediaSubtitleState, SubtitleMode } from '../../../base/subtitles/types'
import { useStores } from '../../common/inject'
import { type TextPair, useText } from '../../common/texts'
import { IconButton, toast } from '../../kit'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'

/**
 * The menu lists the modes in this order.
 */
const modes: { mode: SubtitleMode; text: TextPair; icon: LucideIcon }[] = [
  { mode: 'original', text: ['sivu465', '原文'], icon: Captions },
  { mode: 'translation', text: ['sivu466', '译文'], icon: Languages },
  { mode: 'bilingual', text: ['sivu467', '双语'], icon: Rows2 },
]

/** Chooses whether subtitles are shown over the picture, and which texts the transcript and the subtitles show. */
export const SubtitleControlPanel = observer(({ session }: { session: MediaSubtitleSession }) => {
  const t = useText()
  const { mediaSubtitleStore } = useStores()
  const { showSubtitle, subtitleMode, translateId } = session.subtitleState
  // A map keeps the order of insertion, so this is the translation that was added first, or null
  // when there is none.
  const [firstTranslateId = null] = session.translates.keys()
  const current = modes.find(({ mode }) => mode === subtitleMode)
  const Icon = current?.icon ?? Captions
  // Rejections are handled here, so the click handlers can drop the promise.
  const change = (changes: Partial<MediaSubtitleState>) =>
    mediaSubtitleStore.persistSubtitleState(session.file, changes).catch((error) => toast.error(error))
  // Picking a mode also makes hidden subtitles visible. A mode with a translation keeps the
  // selected one or takes the first: with none selected and 'de-x' first in the map, it sends
  // 'de-x'. The original mode leaves the id out of the change. Modes that need a translation are
  // disabled while there are none, so no click sends a null id with them.
  const choose = (mode: SubtitleMode) =>
    change({
      showSubtitle: true,
      subtitleMode: mode,
      ...(mode !== 'original' && { translateId: translateId ?? firstTranslateId }),
    })
  // The last item toggles visibility alone and doesn't send a mode, so the check mark of the mode
  // stays while subtitles are hidden, and a second click shows them again.
  return (
    <Menu position="bottom-end">
      <Menu.Target>
        <IconButton label={t('sivu464', '字幕模式')} aria-pressed={showSubtitle}>
          <Icon size={16} />
        </IconButton>
      </Menu.Target>
      <Menu.Dropdown>
        <Menu.Label>{t('sivu464', '字幕模式')}</Menu.Label>
        {modes.map(({ mode, text, icon: ModeIcon }) => (
          <Menu.Item
            key={mode}
            leftSection={<ModeIcon size={16} />}
            rightSection={mode === subtitleMode && <Check size={16} />}
            aria-current={mode === subtitleMode || undefined}
            disabled={mode !== 'original' && !session.translates.size}
            onClick={() => choose(mode)}
          >
            {t(...text)}
          </Menu.Item>
        ))}
        <Menu.Divider />
        <Menu.Item
          leftSection={<CaptionsOff size={16} />}
          rightSection={!showSubtitle && <Check size={16} />}
          aria-current={!showSubtitle || undefined}
          onClick={() => change({ showSubtitle: !showSubtitle })}
        >
          {t('sivu468', '隐藏')}
        </Menu.Item>
      </Menu.Dropdown>
    </Menu>
  )
})

/*
 * Shows the custom voices as a searchable list of cards, each with buttons to play, edit and
 * delete. The list is read from CustomVoices, so a saved or deleted voice shows up without passing
 * results back. Editing and deleting each work through a remembered voice: setting it opens the
 * matching dialog, clearing it closes the dialog. All cards share one player, which is stopped
 * when the main dialog is closed.
 */
import { Button, EmptyState, Group, Text } from '@mantine/core'
import { AudioLines, Pencil, Play, Plus, Square, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { toSearchText } from '../../../../base/search-text'
import { describeError } from '../../../common/errors/describe-error'
import { type LookUp, useText } from '../../../common/texts'
import { Dialog, IconButton, SearchField, titleWhenCut, toast } from '../../../kit'
import type { CustomVoices } from '../custom-voices'
import type { PreviewPlayer } from '../preview-player'
import {
  getVoiceCloneAssetGenderLabel,
  getVoiceCloneAssetLanguageLabel,
  type VoiceCloneAsset,
} from '../voice-assets'
import { EditVoiceDialog } from './edit-voice-dialog'
import css from './manage-voices-dialog.module.css'

interface ManageVoicesDialogProps {
  opened: boolean
  customVoices: CustomVoices
  player: PreviewPlayer
  /** The voice that the speaker uses now. */
  selectedId: string
  onClose(): void
  onAdd(): void
}

/** The dialog in which all custom voices can be played, edited and deleted. */
export const ManageVoicesDialog = observer(function ManageVoicesDialog(props: ManageVoicesDialogProps) {
  const t = useText()
  const { opened, player, onClose } = props
  return (
    <Dialog
      title={t('sivu1926', '管理自定义声音')}
      opened={opened}
      width={720}
      onClose={() => {
        // The player belongs to the caller and outlives this dialog, so a preview would otherwise
        // play on after closing.
        player.stop()
        onClose()
      }}
    >
      <VoiceList {...props} />
    </Dialog>
  )
})

/**
 * As an observer it renders again when the list of voices changes, which is how edits and
 * deletions become visible.
 */
const VoiceList = observer(function VoiceList(props: ManageVoicesDialogProps) {
  const { customVoices, player, selectedId, onAdd } = props
  const t = useText()
  const [search, setSearch] = useState('')
  // Holds the voice as it was when its button was clicked. Undefined means that the dialog is
  // closed.
  const [edited, setEdited] = useState<VoiceCloneAsset>()
  const [deleted, setDeleted] = useState<VoiceCloneAsset>()
  // Filters on each render, so the search also applies to voices that were just added or renamed.
  // The search field and the empty notice look at the unfiltered list instead, to tell no voices
  // from no matches.
  const shown = customVoices.list.filter((voice) => matches(voice, search, t))
  return (
    <div className={css.list}>
      <div className={css.head}>
        <p>{t('sivu1932', '这里集中查看、试听和编辑你的自定义声音。')}</p>
        <Button variant="filled" leftSection={<Plus size={16} />} onClick={onAdd}>
          {t('sivu1929', '添加声音')}
        </Button>
      </div>
      {customVoices.list.length > 0 && (
        <SearchField placeholder={t('sivu892', '搜索')} value={search} onChange={setSearch} />
      )}
      {shown.length > 0 ? (
        <ul className={css.cards}>
          {shown.map((voice) => (
            <VoiceCard
              key={voice.id}
              voice={voice}
              isSelected={voice.id === selectedId}
              player={player}
              onEdit={() => setEdited(voice)}
              onDelete={() => setDeleted(voice)}
            />
          ))}
        </ul>
      ) : (
        <NoVoices hasVoices={customVoices.list.length > 0} />
      )}
      <EditVoiceDialog voice={edited} customVoices={customVoices} onClose={() => setEdited(undefined)} />
      <DeleteVoiceDialog voice={deleted} customVoices={customVoices} onClose={() => setDeleted(undefined)} />
    </div>
  )
})

interface VoiceCardProps {
  voice: VoiceCloneAsset
  isSelected: boolean
  player: PreviewPlayer
  onEdit(): void
  onDelete(): void
}

/**
 * The rest parameter gathers onEdit and onDelete under one name, which gives on.onEdit and
 * on.onDelete below.
 */
const VoiceCard = observer(function VoiceCard({ voice, isSelected, player, ...on }: VoiceCardProps) {
  const t = useText()
  // The same key goes to toggle and is compared with playing, so that just the card of this voice
  // shows the stop icon. A voice with the id 'a' gets 'asset a'.
  const key = `asset ${voice.id}`
  const isPlaying = player.playing === key
  return (
    <li className={css.card} data-selected={isSelected || undefined}>
      <b {...titleWhenCut}>{voice.name}</b>
      <small>{labelsOf(voice, t).join(' · ')}</small>
      <div>
        <IconButton
          label={t('sivu1299', '试听')}
          aria-pressed={isPlaying}
          onClick={() => player.toggle(key, () => voice.filePath)}
        >
          {isPlaying ? <Square size={16} /> : <Play size={16} />}
        </IconButton>
        <IconButton label={t('sivu553', '编辑')} onClick={on.onEdit}>
          <Pencil size={16} />
        </IconButton>
        <IconButton label={t('sivu18', '删除')} onClick={on.onDelete}>
          <Trash2 size={16} />
        </IconButton>
      </div>
    </li>
  )
})

/**
 * Tells a search without matches from an empty collection, and in the second case suggests how to
 * add a voice.
 */
function NoVoices({ hasVoices }: { hasVoices: boolean }) {
  const t = useText()
  return (
    <EmptyState
      icon={<AudioLines size={20} />}
      title={hasVoices ? t('sivu597', '未找到匹配项') : t('sivu1502', '还没有自定义参考音频')}
      description={
        hasVoices ? t('sivu1314', '请尝试其他搜索关键词') : t('sivu1930', '录音、导入，或生成新的自定义声音')
      }
    />
  )
}

interface DeleteVoiceDialogProps {
  voice: VoiceCloneAsset | undefined
  customVoices: CustomVoices
  onClose(): void
}

/** Asks before a voice is deleted, and stays open until that is done. */
function DeleteVoiceDialog({ voice, customVoices, onClose }: DeleteVoiceDialogProps) {
  const t = useText()
  // While this is set, the dialog can't be closed and the cancel button is disabled.
  const [isBusy, setBusy] = useState(false)
  const remove = async () => {
    // The component is also rendered while closed, when there is no voice to delete.
    if (!voice) return
    setBusy(true)
    try {
      // Rejects when the shortened list could not be stored. A recording that could not be removed
      // is just logged there, so the success notice still appears.
      await customVoices.delete(voice.id)
      toast.success(t('sivu1639', '已删除参考音频'))
    } catch (error) {
      toast.error(t('sivu967', '删除失败'), describeError(error) || t('sivu1265', '请稍后重试'))
    }
    // Must be reset by hand, because the component stays mounted and would otherwise open busy for
    // the next voice.
    setBusy(false)
    // Closes after a failure as well. The notice gives the reason, and the voice can be chosen
    // again from the list.
    onClose()
  }
  return (
    <Dialog
      title={t('sivu18', '删除')}
      opened={Boolean(voice)}
      onClose={() => {
        if (!isBusy) onClose()
      }}
    >
      <Text>
        {t('sivu2106', '确定要删除声音“{{name}}”吗？删除后将无法恢复。', { name: voice?.name ?? '' })}
      </Text>
      <Group justify="flex-end" mt={16}>
        <Button data-autofocus disabled={isBusy} onClick={onClose}>
          {t('sivu17', '取消')}
        </Button>
        <Button variant="filled" color="red" loading={isBusy} onClick={remove}>
          {t('sivu18', '删除')}
        </Button>
      </Group>
    </Dialog>
  )
}

/**
 * Empty labels are left out, so a voice with a language and no gender label shows no stray
 * separator on its card.
 */
const labelsOf = ({ language, gender }: VoiceCloneAsset, t: LookUp): string[] =>
  [getVoiceCloneAssetLanguageLabel(language, t), getVoiceCloneAssetGenderLabel(gender, t)].filter(Boolean)

/**
 * Compares the name, the stored codes and the translated labels, so a language can be found by its
 * code as well as by the word shown on the card.
 */
function matches(voice: VoiceCloneAsset, search: string, t: LookUp): boolean {
  // The search and each text go through the same conversion, since includes would otherwise
  // compare different forms.
  const wanted = toSearchText(search.trim())
  // Language and gender may be missing, and the defaults make sure that each entry is a string.
  const { name, language = '', gender = '' } = voice
  return [name, language, gender, ...labelsOf(voice, t)].some((text) => toSearchText(text).includes(wanted))
}

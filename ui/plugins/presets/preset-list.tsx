/*
 * Renders the presets as a grid of cards below a filter for tags. Presets and the chosen tag come
 * from the caller, and every change goes back through a callback. The only state kept here is
 * which card takes the focus when it appears. With `onSelect` the list works as a picker, and
 * without it a press on a card opens the editor. Buttons for editing and deleting are on the cards
 * in both cases.
 */
import { Badge, Button, EmptyState, Select, UnstyledButton } from '@mantine/core'
import { Check, MessageSquareQuote, Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { AgentPreset } from '../../../bridge/ai'
import { compareNames } from '../../common/name-order'
import { useText } from '../../common/texts'
import { confirm, FormHead, HoverActions, IconButton, titleWhenCut } from '../../kit'
import css from './presets.module.css'

interface PresetListProps {
  /**
   * Shown in the given order. Only the tags are sorted here.
   */
  presets: AgentPreset[]
  chosenId?: string
  /** The preset whose editor was just closed. */
  editedId?: string
  /** Only presets with this tag are shown. An empty text shows all. */
  tag: string
  /**
   * Receives an empty text when the entry for all tags is picked.
   */
  onChangeTag(tag: string): void
  /** Called when a card is pressed. Without this function, the press opens the preset's editor. */
  onSelect?(preset: AgentPreset): void
  /**
   * Called by the pencil button, and by a press on the card if there is no `onSelect`.
   */
  onEdit(preset: AgentPreset): void
  onCreate(): void
  /**
   * Called only after the user has confirmed the deletion.
   */
  onDelete(preset: AgentPreset): void
}

/**
 * `on` collects the callbacks that are not named here, so they are called as `on.onCreate` and so
 * on.
 */
export function PresetList({ presets, chosenId, editedId, tag, onSelect, onEdit, ...on }: PresetListProps) {
  const t = useText()
  // The card whose editor was just closed comes first, so that keyboard users continue where they
  // were. Otherwise only a picker sets the focus: on the chosen card, or on the first one if none
  // is chosen. The props count for the first render only.
  const [focusedId, setFocusedId] = useState(editedId ?? (onSelect && (chosenId ?? presets[0]?.id)))
  // Compares whole tags, so `write` does not find a preset tagged `writing`.
  const shown = tag ? presets.filter(({ capabilities }) => capabilities.includes(tag)) : presets
  // The chosen tag is listed even if its last preset has been deleted.
  const tags = [...new Set([...presets.flatMap(({ capabilities }) => capabilities), tag])]
  const askToDelete = async (preset: AgentPreset) => {
    // The card stays in place while the dialog is open, and nothing is deleted unless the answer
    // is yes.
    const isWanted = await confirm({
      title: t('sivu15', '确认删除'),
      text: t('sivu1156', '确定要删除提示词「{{name}}」吗？此操作无法撤销。', { name: preset.name }),
      action: t('sivu18', '删除'),
    })
    if (isWanted) on.onDelete(preset)
  }
  return (
    <>
      <FormHead title={!onSelect && t('sivu912', '提示词库')}>
        <Select
          flex="1 1 120px"
          maw={160}
          me={onSelect && 'auto'}
          aria-label={t('sivu1153', '筛选标签')}
          allowDeselect={false}
          data={[{ value: '', label: t('sivu1154', '全部标签') }, ...tags.filter(Boolean).sort(compareNames)]}
          value={tag}
          onChange={(value) => {
            setFocusedId(undefined) // A card that reappears must not take the focus.
            on.onChangeTag(value ?? '')
          }}
        />
        <Button variant="filled" leftSection={<Plus size={16} />} onClick={on.onCreate}>
          {t('sivu1149', '新建提示词')}
        </Button>
      </FormHead>
      {shown.length === 0 && (
        <EmptyState mt={48} icon={<MessageSquareQuote size={32} />} title={t('sivu1155', '暂无提示词模板')} />
      )}
      <div className={css.grid}>
        {shown.map((preset) => (
          <PresetCard
            key={preset.id}
            preset={preset}
            isChosen={preset.id === chosenId}
            hasFocus={preset.id === focusedId}
            onOpen={() => (onSelect ?? onEdit)(preset)}
            onEdit={() => onEdit(preset)}
            onDelete={() => askToDelete(preset)}
          />
        ))}
      </div>
    </>
  )
}

/**
 * A preset with six tags shows four of them and a badge `+2`, whose tooltip names the other two.
 */
const SHOWN_TAGS = 4

interface PresetCardProps {
  preset: AgentPreset
  isChosen: boolean
  /** Whether the card takes the focus when it appears. */
  hasFocus: boolean
  onOpen(): void
  onEdit(): void
  /**
   * Asks for confirmation first, so a press on the button does not delete at once.
   */
  onDelete(): void
}

/**
 * The buttons for editing and deleting stand beside the large button, since HTML allows no button
 * inside another. For a similar reason the content of the large button consists of inline elements
 * such as `span`. `|| undefined` leaves a data attribute out, where `false` would be written as a
 * text and still match a selector for the attribute.
 */
function PresetCard({ preset, isChosen, hasFocus, onOpen, onEdit, onDelete }: PresetCardProps) {
  const t = useText()
  const { icon, name, description, capabilities } = preset
  // Empty for four tags or fewer, and then the counting badge is left out.
  const hidden = capabilities.slice(SHOWN_TAGS)
  return (
    <article className={css.card} data-chosen={isChosen || undefined}>
      <UnstyledButton
        className={css.open}
        aria-label={name}
        aria-description={description}
        aria-current={isChosen}
        autoFocus={hasFocus}
        data-autofocus={hasFocus || undefined}
        onClick={onOpen}
      >
        <span className={css.icon}>{icon}</span>
        <span className={css.text}>
          <span className={css.name}>
            <b {...titleWhenCut}>{name}</b>
            {isChosen && <Check size={16} />}
          </span>
          <small>{description}</small>
          <span className={css.tags}>
            {capabilities.slice(0, SHOWN_TAGS).map((tag) => (
              <Badge key={tag} component="span" variant="light" {...titleWhenCut}>
                {tag}
              </Badge>
            ))}
            {hidden.length > 0 && (
              <Badge component="span" variant="light" title={hidden.join(', ')}>
                +{hidden.length}
              </Badge>
            )}
          </span>
        </span>
      </UnstyledButton>
      <HoverActions className={css.actions}>
        <IconButton size="sm" label={`${t('sivu797', '编辑')} ${name}`} onClick={onEdit}>
          <Pencil size={16} />
        </IconButton>
        <IconButton size="sm" label={`${t('sivu18', '删除')} ${name}`} onClick={onDelete}>
          <Trash2 size={16} />
        </IconButton>
      </HoverActions>
    </article>
  )
}

/*
 * Keeps a list of chosen tag ids and offers the matching tags of the store below a search field.
 * Options are worked out on each render from the store's tags and the typed text. A click on an
 * option or Enter goes through `choose`, while the chips' buttons and Backspace go through
 * `remove`; both hand the new ids to the parent. The field keeps the focus, so the active option
 * is only an index that assistive technology learns from `aria-activedescendant`. Just ids are
 * held here, so a chosen id may have no tag in the store.
 */
import { Check, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type CSSProperties, type KeyboardEvent, useId, useRef, useState } from 'react'
import { eventBus } from '../../common/events'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { Tag } from '../../common/types'
import { confirm } from '../../kit'
import { TagChip } from './tag-chip'
import { TagMenu } from './tag-menu'
import { findTagOptions, namedOption, type TagOption } from './tag-options'
import css from './tag-picker.module.css'

export interface TagPickerProps {
  /** The ids of the tags that are chosen at first. A list with other ids replaces the choice. */
  initialTags?: string[]
  /** Called with all chosen ids and, when a tag was removed from them, its id. */
  onTagsChange?(ids: string[], removedId?: string): void
  /** Tags can be chosen, but not created or changed. */
  readonly?: boolean
  style?: CSSProperties
}

/** Chooses tags by name, and creates, colours and deletes them. */
export const TagPicker = observer(function TagPicker(props: TagPickerProps) {
  const { initialTags, onTagsChange, readonly = false, style } = props
  const t = useText()
  const { tagStore } = useStores()
  const [chosen, setChosen] = useChosenTags(initialTags)
  const [search, setSearch] = useState('')
  // The index reached with the arrow keys, or undefined while the typed text decides which option
  // is active.
  const [stepped, setStepped] = useState<number>()
  const [pointed, setPointed] = useState('')
  // Keeps a row's menu mounted while it is open, even when the pointer has left the row.
  const [openMenuId, setOpenMenuId] = useState('')
  const input = useRef<HTMLInputElement>(null)
  const listId = useId()
  // The last argument allows an option for a tag that doesn't exist yet. A read-only picker passes
  // false, so a text without a match leaves the list empty.
  const options = findTagOptions(tagStore.tags, search, !readonly)
  // `??` matters here: a `stepped` of 0 is the first option and must win over the typed name. A
  // negative index means that no option is active.
  const active = stepped ?? namedOption(options, search)

  // Each change of the text must clear `stepped` too, because an index into the old list would
  // point at another tag in the new one.
  const type = (text: string) => {
    setSearch(text)
    setStepped(undefined)
  }
  const choose = ({ tag, isNew }: TagOption) => {
    // Choosing doesn't toggle: for a tag that is already chosen nothing happens, and the typed
    // text stays.
    if (chosen.includes(tag.uuid)) return
    // The new tag goes into the store before the parent hears its id, so a handler can already
    // look it up.
    if (isNew) tagStore.addTag({ ...tag, cTime: Date.now() })
    const ids = [...chosen, tag.uuid]
    setChosen(ids)
    type('')
    // A click on an option can take the focus away, and all keys are handled by the field.
    input.current?.focus()
    onTagsChange?.(ids)
  }
  // Compares ids only, so it also works when the tag itself is gone. Removing `b` from `a, b`
  // calls the parent with `['a'], 'b'`.
  const remove = (uuid: string) => {
    const ids = chosen.filter((other) => other !== uuid)
    setChosen(ids)
    input.current?.focus()
    onTagsChange?.(ids, uuid)
  }
  // The ids stay the same when a chosen tag gets another colour, yet the parent is called. A
  // handler can't take each call for a change of the list.
  const recolor = (tag: Tag, color: string) => {
    tagStore.updateTag({ ...tag, color })
    if (chosen.includes(tag.uuid)) onTagsChange?.(chosen)
  }
  const erase = async (tag: Tag) => {
    const isConfirmed = await confirm({
      title: t('sivu1328', '确定要删除标签吗？'),
      text: t('sivu1329', '删除标签后，该标签将不再出现在标签列表中。'),
      action: t('sivu18', '删除'),
    })
    if (!isConfirmed) return
    // The dialog may stay open across several renders, so this starts from the current ids and not
    // from the `chosen` that was captured before the wait.
    setChosen((ids) => ids.filter((uuid) => uuid !== tag.uuid))
    tagStore.deleteTag(tag)
    // A deletion is announced on the event bus after the store was told. `onTagsChange` isn't
    // called for it, unlike in `remove`.
    eventBus.emit('remove:complete:tag', tag.uuid)
  }
  // Enter needs an active option, and Backspace removes the last chosen tag only when the field is
  // empty, so that it can still delete typed text.
  const pressKey = (event: KeyboardEvent) => {
    // While an input method composes text, Enter and the arrows belong to it, for example to
    // accept a suggestion.
    if (event.nativeEvent.isComposing) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    const option = options[active]
    if (step && options.length) {
      // The arrow keys would otherwise move the caret in the field as well.
      event.preventDefault()
      // With three options and none active (-1), ArrowDown gives (-1 + 1 + 3) % 3 = 0, the first.
      // ArrowUp has to start from 0 to reach (0 - 1 + 3) % 3 = 2, the last; from -1 it would land
      // on 1. Adding the length keeps the sum from going negative, since `%` keeps the sign.
      const from = active < 0 && step < 0 ? 0 : active
      setStepped((from + step + options.length) % options.length)
    } else if (event.key === 'Enter' && option) choose(option)
    else if (event.key === 'Backspace' && !search && chosen.length) remove(chosen.at(-1) as string)
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: it only keeps clicks to itself
    <div className={css.picker} style={style} onClick={(event) => event.stopPropagation()}>
      <div className={css.chosen}>
        {chosen.map((uuid) => (
          <TagChip key={uuid} tag={uuid} className={css.chip}>
            <button
              type="button"
              aria-label={t('sivu2316', '移除“{{name}}”', { name: tagStore.tags.get(uuid)?.text ?? '' })}
              onClick={() => remove(uuid)}
            >
              <X size={12} />
            </button>
          </TagChip>
        ))}
        <input
          ref={input}
          data-autofocus
          role="combobox"
          aria-label={t('sivu1324', '搜索标签')}
          aria-expanded={options.length > 0}
          aria-controls={listId}
          aria-activedescendant={options[active] && optionId(listId, active)}
          placeholder={chosen.length ? undefined : t('sivu1324', '搜索标签')}
          value={search}
          onChange={(event) => type(event.currentTarget.value)}
          onKeyDown={pressKey}
        />
      </div>
      {!readonly && <div className={css.hint}>{t('sivu1325', '选择或创建一个选项')}</div>}
      {readonly && !options.length && <div className={css.hint}>{t('sivu292', '暂无内容')}</div>}
      {options.length > 0 && (
        <div id={listId} role="listbox" aria-label={t('sivu227', '标签')} className={css.options}>
          {options.map((option, index) => {
            const { tag, isNew } = option
            const isActive = index === active
            // An option that is still to be created has no stored tag to recolour or delete, so it
            // gets no menu.
            const mayChange = !readonly && !isNew && (isActive || [pointed, openMenuId].includes(tag.uuid))
            return (
              // The menu's button is mounted only while it is visible, because a library may have hundreds of tags.
              <div
                key={tag.uuid}
                ref={isActive ? scrollIntoSight : undefined}
                className={css.option}
                data-active={isActive || tag.uuid === openMenuId || undefined}
                onPointerEnter={() => setPointed(tag.uuid)}
                onPointerLeave={() => setPointed('')}
              >
                {/* biome-ignore lint/a11y/useFocusableInteractive lint/a11y/useKeyWithClickEvents: the field has the focus */}
                <div
                  id={optionId(listId, index)}
                  role="option"
                  aria-selected={chosen.includes(tag.uuid)}
                  onClick={() => choose(option)}
                >
                  {isNew && <span>{t('sivu205', '创建')}</span>}
                  <TagChip tag={tag.uuid} defaultTag={tag} />
                  {chosen.includes(tag.uuid) && <Check size={16} />}
                </div>
                {mayChange && (
                  <TagMenu
                    tag={tag}
                    onColor={(color) => recolor(tag, color)}
                    onDelete={() => erase(tag)}
                    onOpenChange={(isOpen) => setOpenMenuId(isOpen ? tag.uuid : '')}
                  />
                )}
              </div>
            )
          })}
        </div>
      )}
    </div>
  )
})

/** Parents may pass a new array each time they render, so only other ids replace the choice. */
function useChosenTags(initialTags: string[] = []) {
  const [chosen, setChosen] = useState(initialTags)
  const [startedWith, setStartedWith] = useState(initialTags)
  // Joined ids are compared, so a new array with the same ids in the same order changes nothing,
  // while another order counts as a new list. Setting state during the render makes React render
  // again at once, before the old choice is shown. `startedWith` must be updated too, or the
  // condition would stay true and the renders would never end.
  if (startedWith.join() !== initialTags.join()) {
    setStartedWith(initialTags)
    setChosen(initialTags)
  }
  return [chosen, setChosen] as const
}

/**
 * The field's `aria-activedescendant` and the options' ids must be built the same way, or the
 * active option isn't announced.
 */
const optionId = (listId: string, index: number) => `${listId}-${index}`

/**
 * Defined outside the component so that the ref stays the same function: React then calls it when
 * a row becomes active, not on each render, which would undo the user's scrolling. It gets null
 * when the row is no longer active.
 */
const scrollIntoSight = (option: HTMLElement | null) => option?.scrollIntoView({ block: 'nearest' })

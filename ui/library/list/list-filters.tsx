// The buttons of a list's filter row. Each is highlighted while its filter is set.
import { Button, type ButtonProps, Menu, Popover } from '@mantine/core'
import { Check, ChevronDown, FilterX } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ComponentPropsWithRef, useState } from 'react'
import { cn } from '../../common/class-names'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { FolderRecord } from '../../common/types'
import { IconButton } from '../../kit'
import { kindName, type ListedKind } from '../documents'
import { FolderSearch } from '../folders'
import { TagPickerBox } from '../tags'
import css from './list-filters.module.css'
import { belowCorner, type Point } from './point'

/**
 * Where Mantine and the native button both define a prop, Mantine's type applies.
 */
interface FilterButtonProps extends ButtonProps, Omit<ComponentPropsWithRef<'button'>, keyof ButtonProps> {
  label: string
  /** The chosen values, or empty while the filter is not set. */
  chosen: string
}

/**
 * The remaining props, including the ref, must reach the button: `Menu.Target` and
 * `Popover.Target` pass their click handler and anchor to their child this way. `data-filters`
 * becomes undefined rather than false, because React would write "false" into the attribute and a
 * style that tests for its presence would still match.
 */
function FilterButton({ label, chosen, className, ...props }: FilterButtonProps) {
  return (
    <Button
      size="xs"
      className={cn(css.button, className)}
      data-filters={Boolean(chosen) || undefined}
      rightSection={<ChevronDown size={12} />}
      {...props}
    >
      {chosen ? `${label}: ${chosen}` : label}
    </Button>
  )
}

/**
 * The filters keep no value of their own. They show `value` and report a choice, so nothing
 * changes until the parent passes the new value back.
 */
interface FilterProps<Value> {
  value: Value
  onChange(value: Value): void
}

/**
 * `value` holds tag ids, and the button shows their texts: two tags "a" and "b" read "a,b".
 */
export const TagFilter = observer(function TagFilter({ value, onChange }: FilterProps<string[]>) {
  const t = useText()
  const { tags } = useStores().tagStore
  // Also serves as the open state: the picker is shown while a place is set, and closing it clears
  // the place.
  const [place, setPlace] = useState<Point>()
  return (
    <>
      <FilterButton
        label={t('sivu227', '标签')}
        chosen={value.map((uuid) => tags.get(uuid)?.text).join()}
        aria-haspopup="dialog"
        aria-expanded={Boolean(place)}
        onClick={({ currentTarget }) => setPlace(belowCorner(currentTarget))}
      />
      {place && (
        <TagPickerBox
          {...place}
          readonly
          initialTags={value}
          onTagsChange={(ids) => onChange(ids)}
          onClose={() => setPlace(undefined)}
        />
      )}
    </>
  )
})

/**
 * The type parameter limits `onChange` to the offered kinds and "all", so a caller need not handle
 * others.
 */
interface KindFilterProps<Kind extends ListedKind> extends FilterProps<Kind | 'all'> {
  kinds: Kind[]
}

/**
 * "all" stands for no filter. It has a name in the menu, but the button gets an empty `chosen` for
 * it and so shows only its label without a highlight.
 */
export function KindFilter<Kind extends ListedKind>({ value, kinds, onChange }: KindFilterProps<Kind>) {
  const t = useText()
  const nameOf = (kind: Kind | 'all') => (kind === 'all' ? t('sivu895', '全部') : kindName(t, kind))
  return (
    <Menu position="bottom-start" offset={4}>
      <Menu.Target>
        <FilterButton label={t('sivu228', '文件类型')} chosen={value === 'all' ? '' : nameOf(value)} />
      </Menu.Target>
      <Menu.Dropdown>
        {(['all', ...kinds] as const).map((kind) => (
          <Menu.Item
            key={kind}
            rightSection={kind === value && <Check size={16} />}
            onClick={() => onChange(kind)}
          >
            {nameOf(kind)}
          </Menu.Item>
        ))}
      </Menu.Dropdown>
    </Menu>
  )
}

/**
 * The name is kept with the id, so the button can show it without looking up the folder.
 */
type Folder = Pick<FolderRecord, 'folderId' | 'name'>

/**
 * Undefined means that no folder is chosen. A chosen folder with an empty name is shown as
 * untitled, since an empty `chosen` would make the button look unset.
 */
export function FolderFilter({ value, onChange }: FilterProps<Folder | undefined>) {
  const t = useText()
  const clearLabel = t('sivu233', '清除筛选')
  return (
    <Popover position="bottom-start" offset={4} width={280} trapFocus returnFocus>
      <Popover.Target>
        <FilterButton
          label={t('sivu163', '文件夹')}
          chosen={value ? value.name || t('sivu106', '未命名') : ''}
        />
      </Popover.Target>
      <Popover.Dropdown>
        <FolderSearch onSelectFolder={({ folderId, name }) => onChange({ folderId, name })}>
          <div className={css.clear}>
            <IconButton size="sm" label={clearLabel} disabled={!value} onClick={() => onChange(undefined)}>
              <FilterX size={16} />
            </IconButton>
          </div>
        </FolderSearch>
      </Popover.Dropdown>
    </Popover>
  )
}

import { Menu } from '@mantine/core'
import {
  BookOpen,
  Ellipsis,
  FolderOpen,
  Link,
  type LucideIcon,
  PencilLine,
  Star,
  StarOff,
  Trash2,
} from 'lucide-react'
import { type TextPair, useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { IconButton } from '../../kit'
import { type DocumentActions, useDocumentActions } from './document-actions'

interface DocumentMenuProps {
  file: LibraryFileRecord
  /** Puts a field in the place of the name. Without it the menu offers no renaming. */
  onRename?(): void
  /** When the place has room for some entries only. */
  only?: EntryName[]
}

export type EntryName = 'open' | 'favourite' | 'rename' | 'copyLink' | 'openFolder' | 'moveToTrash'

interface Entry {
  name: EntryName
  icon: LucideIcon
  text: TextPair
  run(): unknown
  isDestructive?: boolean
}

/** The closing menu gives the focus back after 10 ms; a field that comes earlier would lose it at once. */
const FOCUS_RETURN_MS = 20

/** The button with three dots and its menu: what every list of documents offers on each of them. */
export function DocumentMenu({ file, onRename, only }: DocumentMenuProps) {
  const t = useText()
  const actions = useDocumentActions()
  const entries = entriesFor(file, actions, onRename).filter(({ name }) => only?.includes(name) ?? true)
  return (
    <Menu position="bottom-end">
      <Menu.Target>
        <IconButton size="sm" label={t('sivu161', '更多')}>
          <Ellipsis size={16} />
        </IconButton>
      </Menu.Target>
      <Menu.Dropdown>
        {entries.map(({ name, icon: Icon, text, run, isDestructive }) => (
          <Menu.Item
            key={name}
            leftSection={<Icon size={16} />}
            color={isDestructive ? 'red' : undefined}
            onClick={run}
          >
            {t(...text)}
          </Menu.Item>
        ))}
      </Menu.Dropdown>
    </Menu>
  )
}

function entriesFor(file: LibraryFileRecord, actions: DocumentActions, onRename?: () => void): Entry[] {
  const entries: Entry[] = [
    { name: 'open', icon: BookOpen, text: ['sivu226', '打开'], run: () => actions.open(file) },
    {
      name: 'favourite',
      icon: file.isFavorate ? StarOff : Star,
      text: favouriteText(file),
      run: () => actions.toggleFavourite(file),
    },
    { name: 'copyLink', icon: Link, text: ['sivu158', '复制链接'], run: () => actions.copyLink(file) },
    {
      name: 'openFolder',
      icon: FolderOpen,
      text: ['sivu127', '打开文件夹'],
      run: () => actions.openFolder(file),
    },
    {
      name: 'moveToTrash',
      icon: Trash2,
      text: file.classify === 'media' ? ['sivu130', '删除文件'] : ['sivu18', '删除'],
      run: () => actions.moveToTrash(file),
      isDestructive: true,
    },
  ]
  if (!onRename) return entries
  const rename = () => setTimeout(onRename, FOCUS_RETURN_MS)
  return entries.toSpliced(2, 0, {
    name: 'rename',
    icon: PencilLine,
    text: ['sivu159', '重命名'],
    run: rename,
  })
}

/** Also the name of a star button. */
export const favouriteText = ({ isFavorate }: { isFavorate?: boolean }): TextPair =>
  isFavorate ? ['sivu128', '取消收藏'] : ['sivu129', '添加收藏']

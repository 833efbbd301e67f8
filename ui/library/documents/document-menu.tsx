/*
 * Builds the list of actions for one document and hands it to `ActionMenu`, which displays them.
 * Entries with `run` act directly, mostly through `DocumentActions`, while those with `box` open
 * further content, for tags and for the target folder. Some entries depend on the record: the star
 * shows the opposite of the current mark, the export exists only for Markdown, and media has its
 * own wording for deletion. Renaming is left to the caller, which owns the text field.
 */
import {
  BookOpen,
  Download,
  FolderInput,
  FolderOpen,
  Link,
  PencilLine,
  Star,
  StarOff,
  Tag,
  Trash2,
} from 'lucide-react'
import { useStores } from '../../common/inject'
import { type TextPair, useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { ActionMenu, type MenuAction } from '../../kit'
import { FolderBox } from '../folders'
import { TagPicker } from '../tags'
import { useDocumentActions } from './document-actions'

interface DocumentMenuProps {
  file: LibraryFileRecord
  /** Called to replace the name by a text field. */
  onRename(): void
}

/** The menu button that every list and card shows for a document. */
export function DocumentMenu({ file, onRename }: DocumentMenuProps) {
  const t = useText()
  const documents = useDocumentActions()
  const { libraryExports } = useStores()
  // Built for every document, but spread into the list below only when `classify` is 'md'.
  const exportAction: MenuAction = {
    icon: Download,
    text: t('sivu4', '导出为 Markdown'),
    run: () => libraryExports.exportMarkdownWorkspaceFile(file),
  }
  const actions: MenuAction[] = [
    { icon: BookOpen, text: t('sivu226', '打开'), run: () => documents.open(file) },
    {
      icon: file.isFavorate ? StarOff : Star,
      text: t(...favouriteText(file)),
      // Passes the whole record, because the action reads the current mark from it and writes the
      // opposite.
      run: () => documents.toggleFavourite(file),
    },
    { icon: PencilLine, text: t('sivu159', '重命名'), run: onRename },
    {
      icon: Tag,
      text: t('sivu227', '标签'),
      // Every change of the tags is stored at once, and the box stays open, since it ignores the
      // `close` that the folder box uses.
      box: () => <TagPicker initialTags={file.tags} onTagsChange={(tags) => documents.setTags(file, tags)} />,
    },
    {
      icon: FolderInput,
      text: t('sivu235', '移动到'),
      box: (close) => (
        <FolderBox
          onSelectFolder={({ folderId }) => {
            // The move is not awaited, so the box closes immediately. An empty `folderId` moves
            // the document to the top level.
            void documents.moveToFolder([file], folderId)
            close()
          }}
        />
      ),
    },
    {
      icon: Link,
      text: t('sivu158', '复制链接'),
      run: () => documents.copyLink(file),
      startsGroup: true,
    },
    { icon: FolderOpen, text: t('sivu127', '打开文件夹'), run: () => documents.openFolder(file) },
    ...(file.classify === 'md' ? [exportAction] : []),
    {
      icon: Trash2,
      text: file.classify === 'media' ? t('sivu130', '删除文件') : t('sivu18', '删除'),
      run: () => documents.moveToTrash(file),
      isDestructive: true,
      startsGroup: true,
    },
  ]
  return <ActionMenu actions={actions} />
}

/** The text of the menu entry, also used as the label of star buttons. */
export const favouriteText = ({ isFavorate }: Pick<LibraryFileRecord, 'isFavorate'>): TextPair =>
  isFavorate ? ['sivu128', '取消收藏'] : ['sivu129', '添加收藏']

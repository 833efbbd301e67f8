/*
 * Draws rows of folders and documents as one tree, used for both the favourites and the folder
 * list. The parent owns the rows and the unfolded state and learns of changes through callbacks,
 * while opening entries and editing a folder's settings are handled here. The marked row follows
 * from the address, and the highlighted rows follow from the folder under the drag.
 */
import { Ellipsis } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useLocation } from 'react-router'
import { decodePath } from '../../common/addresses'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { FolderRecord } from '../../common/types'
import { RowTree, TreeItem, type TreeRow } from '../../kit'
import {
  type EntryRow,
  type FolderListType,
  NavFolderDialog,
  useDocumentActions,
  useFolderActions,
} from '../../library'
import { NavFiles } from './nav-files'
import { NavFolder } from './nav-folder'

interface EntryTreeProps {
  list: FolderListType
  label: string
  rows: EntryRow[]
  /** Whether the list is shown in full. Undefined if it is too short to be cut. */
  isExpanded?: boolean
  onExpand(isExpanded: boolean): void
  onToggle?(row: TreeRow): void
  onAddSubfolder?(folderId: string): void
  /** The folder over which something is being dragged. */
  overId?: string
}

const MORE_ID = 'more'

/** Folders and documents of the sidebar. */
export const EntryTree = observer(function EntryTree(props: EntryTreeProps) {
  const { list, label, rows, isExpanded, onExpand, onToggle, onAddSubfolder, overId } = props
  const t = useText()
  const documents = useDocumentActions()
  const folders = useFolderActions()
  const currentId = useCurrentId(list)
  // Closing the dialog clears only isEditing. The folder stays here, so the dialog remains mounted
  // with its content while it closes; editing another folder changes the key and mounts a fresh
  // one.
  const [edited, setEdited] = useState<FolderRecord>()
  const [isEditing, setEditing] = useState(false)

  // Has neither folder nor file, which is how choose and the row renderer tell it from real rows.
  // It is appended after rowsUnder has worked on the plain rows, so it is never highlighted as
  // part of a folder.
  const more = {
    id: MORE_ID,
    name: isExpanded ? t('sivu85', '收起') : t('sivu161', '更多'),
    level: 1,
    folder: undefined,
    file: undefined,
  }
  const choose = ({ folder, file }: EntryRow | typeof more) => {
    if (folder) folders.open(folder, list)
    else if (file) void documents.open(file)
    else onExpand(!isExpanded)
  }
  const over = rowsUnder(rows, overId)
  const edit = (folder: FolderRecord) => {
    setEdited(folder)
    setEditing(true)
  }
  return (
    <>
      <RowTree
        label={label}
        rows={isExpanded === undefined ? rows : [...rows, more]}
        currentId={currentId}
        onChoose={choose}
        onToggle={onToggle}
      >
        {({ id, folder, file }, place) => {
          const isOver = over.start <= place.index && place.index < over.end
          if (folder) {
            return (
              <NavFolder
                key={id}
                folder={folder}
                place={place}
                list={list}
                isOver={isOver}
                onAddSubfolder={() => onAddSubfolder?.(id)}
                onEdit={() => edit(folder)}
              />
            )
          }
          if (file) return <NavFiles key={id} file={file} place={place} isOver={isOver} />
          return (
            <TreeItem key={id} place={place} icon={<Ellipsis size={16} />}>
              {more.name}
            </TreeItem>
          )
        }}
      </RowTree>
      {edited && (
        <NavFolderDialog
          key={edited.folderId}
          folder={edited}
          opened={isEditing}
          onClose={() => setEditing(false)}
          onSave={(folder) => {
            setEditing(false)
            void folders.change(folder)
          }}
        />
      )}
    </>
  )
})

/** Returns the range of a folder's row and of all rows that are unfolded below it. */
function rowsUnder(rows: EntryRow[], folderId: string | undefined) {
  // An overId of '' means a place outside of folders. Like undefined it gives -1 here, and thus an
  // empty range in which no row is highlighted.
  const start = folderId ? rows.findIndex(({ id }) => id === folderId) : -1
  const level = rows[start]?.level
  if (level === undefined) return { start: 0, end: 0 }
  // The end is the next row that is not deeper than the folder. With levels 1, 2, 2, 1 and the
  // folder at index 0, the range is 0 to 3, the end excluded. If no such row follows, it runs to
  // the end of the list.
  const end = rows.findIndex((row, index) => index > start && row.level <= level)
  return { start, end: end < 0 ? rows.length : end }
}

/** Returns the id of the shown folder or document. A favourite folder is marked only in the list from which it was opened. */
function useCurrentId(list: FolderListType): string | undefined {
  const { workspaceStore } = useStores()
  // At an address without an id, this is the last word of the page's path, such as 'home'.
  const shownId = decodePath(useLocation().pathname.split('/').at(-1) ?? '')
  const folder = workspaceStore.getFolder(shownId)
  const openedFrom = folder?.isFavorate ? workspaceStore.selectFolderType : 'homeFolder'
  // A folder that is not starred counts as opened from the folder list. Documents are not found as
  // folders, so their id is returned for both lists.
  return folder && openedFrom !== list ? undefined : shownId
}

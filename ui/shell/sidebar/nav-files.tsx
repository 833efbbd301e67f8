/*
 * Draws one document row of the sidebar tree. F2 and the menu both set the same renaming state,
 * which turns the name editable in place, and Delete sends the document to the trash. The row can
 * be dragged and also names the folder for things dropped on it.
 */
import { type KeyboardEvent, useState } from 'react'
import type { LibraryFileRecord } from '../../common/types'
import { KindIcon, TreeItem, type TreePlace } from '../../kit'
import { DocumentMenu, EditableName, entryDragProps, useDocumentActions } from '../../library'

interface NavFilesProps {
  file: LibraryFileRecord
  place: TreePlace
  /**
   * Passed on as undefined when false, since React would otherwise write data-over="false" and a
   * style for the bare attribute would apply.
   */
  isOver: boolean
}

/** A document in the sidebar. Whatever is dropped on it goes into the document's folder. */
export function NavFiles({ file, place, isOver }: NavFilesProps) {
  const documents = useDocumentActions()
  const [isRenaming, setRenaming] = useState(false)
  const press = ({ key }: KeyboardEvent) => {
    if (key === 'F2') setRenaming(true)
    if (key === 'Delete') void documents.moveToTrash(file)
  }
  return (
    <TreeItem
      place={place}
      icon={<KindIcon kind={file.classify} />}
      onKeyDown={press}
      data-drop={file.folderId ?? ''}
      data-over={isOver || undefined}
      actions={<DocumentMenu file={file} onRename={() => setRenaming(true)} />}
      {...entryDragProps(file)}
    >
      <EditableName
        name={file.name}
        isRenaming={isRenaming}
        onRenaming={setRenaming}
        onSave={(name) => documents.rename(file, name)}
      />
    </TreeItem>
  )
}

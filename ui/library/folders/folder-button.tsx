import { Folder, FolderOpen } from 'lucide-react'
import { type ComponentPropsWithoutRef, type ReactNode, type Ref, useImperativeHandle, useState } from 'react'
import { Icon } from '../../common/icon'
import type { FolderRecord } from '../../common/types'
import { TreeItem, type TreePlace } from '../../kit'
import { EditableName } from './editable-name'

/** The fields of a folder that are needed to show or choose it. The top level of a workspace has an empty id. */
export type FolderChoice = Pick<FolderRecord, 'folderId' | 'name' | 'icon'>

export interface FolderButtonHandle {
  /** Replaces the name by a text field. */
  focus(): void
}

interface FolderButtonProps extends ComponentPropsWithoutRef<'div'> {
  folder: FolderChoice
  place: TreePlace
  /** Without this the folder cannot be renamed here. */
  onSave?(name: string): void
  actions?: ReactNode
  ref?: Ref<FolderButtonHandle>
}

/** A folder's row in a tree. */
export function FolderButton({ folder, place, onSave, ref, children, ...props }: FolderButtonProps) {
  const [isRenaming, setRenaming] = useState(false)
  useImperativeHandle(ref, () => ({ focus: () => setRenaming(true) }), [])
  return (
    <TreeItem place={place} icon={<FolderSign folder={folder} isOpen={place.row.isOpen} />} {...props}>
      <EditableName
        name={folder.name}
        isRenaming={isRenaming}
        onSave={onSave}
        onRenaming={setRenaming}
        changesOnDoubleClick
        canBeEmpty
      />
      {children}
    </TreeItem>
  )
}

interface FolderSignProps {
  folder: FolderChoice
  isOpen?: boolean
}

/** The icon of a folder. The top level has none. */
function FolderSign({ folder: { folderId, icon }, isOpen }: FolderSignProps) {
  if (!folderId) return null
  if (icon) return <Icon icon={icon} size={16} />
  return isOpen ? <FolderOpen size={16} /> : <Folder size={16} />
}

/*
 * Shows the bar for the ticked documents, from which they can be tagged, moved to a folder or
 * moved to the trash. The first two buttons only store which box is open and where. The box is
 * drawn from that state and passes the user's choice to the store or to the document actions. The
 * trash button acts at once and clears the ticks.
 */
import { Button } from '@mantine/core'
import { useState } from 'react'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { FloatingBox } from '../../kit'
import { useDocumentActions } from '../documents'
import { FolderBox } from '../folders'
import { SelectionBar } from '../table'
import { TagPickerBox } from '../tags'
import { belowCorner, type Point } from './point'

interface SelectedDocumentsProps {
  files: LibraryFileRecord[]
  onClear(): void
}

/** The actions for all ticked documents. */
export function SelectedDocuments({ files, onClear }: SelectedDocumentsProps) {
  const t = useText()
  const { dataStore } = useStores()
  const { moveToFolder, moveToTrash } = useDocumentActions()
  // One state serves both boxes, so at most one of them is open. The place is measured when the
  // button is clicked.
  const [picker, setPicker] = useState<Point & { of: 'tags' | 'folder' }>()
  const close = () => setPicker(undefined)

  // The picker knows only the shared tags, so its `ids` must not replace the tags of a document.
  // They are added to them: b and c turn a, b into a, b, c. A `removedId` takes precedence over
  // `ids`.
  const changeTags = (ids: string[], removedId?: string) =>
    dataStore.changeTags(files, (own) =>
      removedId ? own.filter((id) => id !== removedId) : [...own, ...ids.filter((id) => !own.includes(id))],
    )
  return (
    <SelectionBar count={files.length} onClear={onClear}>
      <Button
        size="compact-sm"
        variant="subtle"
        onClick={({ currentTarget }) => setPicker({ of: 'tags', ...belowCorner(currentTarget) })}
      >
        {t('sivu227', '标签')}
      </Button>
      <Button
        size="compact-sm"
        variant="subtle"
        onClick={({ currentTarget }) => setPicker({ of: 'folder', ...belowCorner(currentTarget) })}
      >
        {t('sivu235', '移动到')}
      </Button>
      <Button
        size="compact-sm"
        variant="subtle"
        color="red"
        onClick={() => {
          void moveToTrash(...files)
          // Does not wait for the move, which already has its documents.
          onClear()
        }}
      >
        {t('sivu18', '删除')}
      </Button>
      {picker?.of === 'tags' && (
        <TagPickerBox
          {...picker}
          readonly
          initialTags={sharedTags(files)}
          onTagsChange={changeTags}
          onClose={close}
        />
      )}
      {picker?.of === 'folder' && (
        <FloatingBox
          {...picker}
          label={t('sivu235', '移动到')}
          className="table-selected-popover"
          onClose={close}
        >
          <FolderBox
            onSelectFolder={({ folderId }) => {
              void moveToFolder(files, folderId)
              close()
            }}
          />
        </FloatingBox>
      )}
    </SelectionBar>
  )
}

/** Returns the tags that all of the documents have. */
function sharedTags([first, ...others]: LibraryFileRecord[]): string[] {
  // Empty if nothing is ticked or if one of the documents has no tags.
  return first?.tags?.filter((id) => others.every(({ tags }) => tags?.includes(id))) ?? []
}

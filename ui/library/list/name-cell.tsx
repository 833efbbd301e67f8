import { Button } from '@mantine/core'
import { useState } from 'react'
import type { LookUp } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { KindIcon, RenameField, titleWhenCut } from '../../kit'
import { type DocumentActions, documentName } from '../documents'
import { RowTools, useRowTabIndex } from '../table'
import css from './name-cell.module.css'

interface NameCellProps {
  file: LibraryFileRecord
  t: LookUp
  /** Passed down, because looking the text up would take longer than drawing the cell. */
  renameLabel: string
  actions: DocumentActions
}

/** A click on the name edits it. The button beside it opens the document. */
export function NameCell({ file, t, renameLabel, actions }: NameCellProps) {
  const tabIndex = useRowTabIndex()
  const [isRenaming, setRenaming] = useState(false)
  const finish = (name?: string) => {
    // After the Enter key the focus returns to the row. A click elsewhere has already moved it.
    const row = document.activeElement?.closest('tr')
    setRenaming(false)
    row?.focus()
    if (name) void actions.rename(file, name)
  }
  return (
    <div className={css.cell}>
      <KindIcon kind={file.classify} />
      {isRenaming ? (
        <RenameField
          className={css.field}
          name={documentName(t, file)}
          aria-label={renameLabel}
          onDone={finish}
        />
      ) : (
        <>
          <button
            type="button"
            tabIndex={tabIndex}
            className={css.name}
            aria-description={renameLabel}
            onClick={() => setRenaming(true)}
            {...titleWhenCut}
          >
            {documentName(t, file)}
          </button>
          <RowTools>
            <OpenButton t={t} onClick={() => actions.open(file)} />
          </RowTools>
        </>
      )}
    </div>
  )
}

const OpenButton = ({ t, onClick }: { t: LookUp; onClick(): void }) => (
  <Button size="compact-xs" className={css.open} onClick={onClick}>
    {t('sivu226', '打开')}
  </Button>
)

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
  actions: DocumentActions
}

/** A press on the name changes it. The document opens by the button behind it. */
export function NameCell({ file, t, actions }: NameCellProps) {
  const tabIndex = useRowTabIndex()
  const [isRenaming, setRenaming] = useState(false)
  const finish = (name?: string) => {
    // By keyboard one goes on in the row; who pressed elsewhere is there already.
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
          aria-label={t('sivu159', '重命名')}
          onDone={finish}
        />
      ) : (
        <>
          <button
            type="button"
            tabIndex={tabIndex}
            className={css.name}
            aria-description={t('sivu159', '重命名')}
            onClick={() => setRenaming(true)}
            {...titleWhenCut}
          >
            {documentName(t, file)}
          </button>
          <RowTools>
            <Button size="compact-xs" className={css.open} onClick={() => actions.open(file)}>
              {t('sivu226', '打开')}
            </Button>
          </RowTools>
        </>
      )}
    </div>
  )
}

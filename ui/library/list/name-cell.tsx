import { Button } from '@mantine/core'
import { useState } from 'react'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { KindIcon, RenameField, titleWhenCut } from '../../kit'
import { documentName, useDocumentActions } from '../documents'
import { RowTools, useRowTabIndex } from '../table'
import css from './name-cell.module.css'

/** A press on the name changes it. The document opens by the button behind it. */
export function NameCell({ file }: { file: LibraryFileRecord }) {
  const t = useText()
  const { open, rename } = useDocumentActions()
  const tabIndex = useRowTabIndex()
  const [isRenaming, setRenaming] = useState(false)
  const finish = (name?: string) => {
    // By keyboard one goes on in the row; who pressed elsewhere is there already.
    const row = document.activeElement?.closest('tr')
    setRenaming(false)
    row?.focus()
    if (name) void rename(file, name)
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
            <Button size="compact-xs" onClick={() => open(file)}>
              {t('sivu226', '打开')}
            </Button>
          </RowTools>
        </>
      )}
    </div>
  )
}

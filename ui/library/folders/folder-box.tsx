import type { ComponentProps } from 'react'
import { FolderSearch } from './folder-search'
import css from './folder-search.module.css'

/** The folder picker with the size and padding of a floating box. */
export const FolderBox = (props: ComponentProps<typeof FolderSearch>) => (
  <div className={css.box}>
    <FolderSearch {...props} />
  </div>
)

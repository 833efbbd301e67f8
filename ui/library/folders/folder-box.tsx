import type { ComponentProps } from 'react'
import { FolderSearch } from './folder-search'
import css from './folder-search.module.css'

/** The picker as the whole content of a floating box. */
export const FolderBox = (props: ComponentProps<typeof FolderSearch>) => (
  <div className={css.box}>
    <FolderSearch {...props} />
  </div>
)

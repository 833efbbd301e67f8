import { useInViewport } from '@mantine/hooks'
import { useState } from 'react'
import type { LibraryFileRecord } from '../../common/types'
import { Page, PageCode } from '../../kit'

const list = new PageCode(async () => (await import('./translate-history')).TranslateHistory)

/** Loads the list when it is first shown, since its Markdown renderer is large. Each document gets a new list. */
export function TranslateHistoryPane({ file }: { file?: LibraryFileRecord }) {
  const { ref, inViewport } = useInViewport()
  const [isNeeded, setNeeded] = useState(false)
  if (inViewport && !isNeeded) setNeeded(true)
  return (
    <div ref={ref} style={{ height: '100%' }}>
      {isNeeded && file && <Page key={file.fileId} code={list} file={file} />}
    </div>
  )
}

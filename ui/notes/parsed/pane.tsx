import { useInViewport } from '@mantine/hooks'
import { useEffect, useState } from 'react'
import type { LibraryFileRecord } from '../../common/types'
import { Page, PageCode } from '../../kit'

const panel = new PageCode(async () => (await import('./view/md-panel')).MDPanel)

/** The Markdown of a converted PDF, beside it. Its text loads when it is first shown. */
export function ParsedPane({ file }: { file?: LibraryFileRecord }) {
  const { ref, inViewport } = useInViewport()
  const [isNeeded, setNeeded] = useState(false)
  if (inViewport && !isNeeded) setNeeded(true)
  useEffect(() => {
    // A failure is ignored: the pane loads the code again when it is shown, and reports an error then.
    const idle = requestIdleCallback(() => prepare().catch(() => {}))
    return () => cancelIdleCallback(idle)
  }, [])
  return (
    <div ref={ref} style={{ height: '100%' }}>
      {isNeeded && file && <Page key={file.fileId} code={panel} file={file} />}
    </div>
  )
}

async function prepare() {
  await panel.load()
  await (await import('../../markdown')).prepareMarkdown()
}

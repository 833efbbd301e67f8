import { useInViewport } from '@mantine/hooks'
import { useState } from 'react'
import type { InsertedContent } from '../common/events'
import { customEvents, useBusEvent } from '../common/events'
import type { LibraryFileRecord } from '../common/types'
import { Page, PageCode } from '../kit'

const pane = new PageCode(async () => (await import('./side-pane')).NoteSidePane)

/** The note beside documents. The panel is there from the start, but the editor is large and loads when it is shown. */
export function NotePane({ file }: { file?: LibraryFileRecord }) {
  const { ref, inViewport } = useInViewport()
  const [isNeeded, setNeeded] = useState(false)
  const [arrived, setArrived] = useState<InsertedContent[]>([])
  if (inViewport && !isNeeded) setNeeded(true)
  useBusEvent(customEvents.insertContent, (content) => {
    setArrived((before) => [...before, content])
    setNeeded(true)
  })
  /** More may have arrived meanwhile. */
  const forget = (taken: InsertedContent[]) =>
    setArrived((now) => now.filter((content) => !taken.includes(content)))
  return (
    <div ref={ref} style={{ height: '100%' }}>
      {isNeeded && <Page code={pane} file={file} arrived={arrived} onTaken={forget} />}
    </div>
  )
}

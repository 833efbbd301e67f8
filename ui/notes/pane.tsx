import { useInViewport } from '@mantine/hooks'
import { useState } from 'react'
import type { InsertedContent } from '../common/events'
import { customEvents, useBusEvent } from '../common/events'
import type { LibraryFileRecord } from '../common/types'
import { Page, PageCode } from '../kit'

const pane = new PageCode(async () => (await import('./side-pane')).NoteSidePane)

/** The note beside documents. The editor is large, so its code loads when the pane is first shown or gets content. */
export function NotePane({ file }: { file?: LibraryFileRecord }) {
  const { ref, inViewport } = useInViewport()
  const [isNeeded, setNeeded] = useState(false)
  const [pending, setPending] = useState<InsertedContent[]>([])
  if (inViewport && !isNeeded) setNeeded(true)
  useBusEvent(customEvents.insertContent, (content) => {
    setPending((before) => [...before, content])
    setNeeded(true)
  })
  /** Keeps content that has arrived meanwhile. */
  const removeInserted = (inserted: InsertedContent[]) =>
    setPending((now) => now.filter((content) => !inserted.includes(content)))
  return (
    <div ref={ref} style={{ height: '100%' }}>
      {isNeeded && <Page code={pane} file={file} pending={pending} onInserted={removeInserted} />}
    </div>
  )
}

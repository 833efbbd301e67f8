// A frame for markup from outside. Our page reaches into it, but nothing in it runs or loads from elsewhere.
import type { ComponentProps } from 'react'
import { connectFrameInput } from './frame-input'

/** Must be the first markup of a document: a policy has no effect on what was parsed before it. */
export const SEALED_POLICY =
  `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src blob: data:; ` +
  `media-src blob: data:; font-src blob: data:; style-src blob: data: 'unsafe-inline'; form-action 'none'">`

const SANDBOX = 'allow-same-origin'
const EMPTY_DOCUMENT = `<!doctype html>${SEALED_POLICY}<body>`

interface SealedFrameProps extends Pick<ComponentProps<'iframe'>, 'className' | 'style' | 'ref'> {
  title: string
  /** Called with the empty document, for the caller to fill. */
  onReady(content: Document): void
}

export function SealedFrame({ title, onReady, ...props }: SealedFrameProps) {
  return (
    <iframe
      {...props}
      title={title}
      sandbox={SANDBOX}
      srcDoc={EMPTY_DOCUMENT}
      onLoad={({ currentTarget: { contentDocument } }) => {
        if (!contentDocument) return
        connectFrameInput(contentDocument)
        onReady(contentDocument)
      }}
    />
  )
}

/** Calls `use` with the document of a hidden sealed frame of that size, and removes the frame afterwards. */
export async function withSealedFrame<T>(
  { width, height }: { width: number; height: number },
  use: (content: Document) => Promise<T>,
): Promise<T> {
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', SANDBOX)
  frame.srcdoc = EMPTY_DOCUMENT
  frame.inert = true
  frame.style.cssText = `position: fixed; top: 0; right: 100%; border: 0; width: ${width}px; height: ${height}px`
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }))
  document.body.append(frame)
  try {
    await loaded
    if (!frame.contentDocument) throw new Error('The sealed frame has no document')
    return await use(frame.contentDocument)
  } finally {
    frame.remove()
  }
}

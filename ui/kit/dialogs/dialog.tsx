import { CloseButton, Modal, type ModalProps } from '@mantine/core'
import { type CSSProperties, useEffect, useMemo, useRef } from 'react'
import css from './dialog.module.css'
import { useIsOnTop } from './dialog-stack'

interface DialogProps extends Omit<ModalProps, 'title' | 'size'> {
  title: string
  /** Gives the title only to assistive technology, for content that needs no visible title. */
  titleHidden?: boolean
  width?: CSSProperties['width']
  height?: CSSProperties['height']
}

const FOCUS_RETURN_MS = 20 // Mantine's own return of the focus comes first.

/** A dialog in front of the page. It closes by Escape, its button and a press outside; a second one may lie over it. */
export function Dialog({ title, titleHidden, width = 440, height, children, ...props }: DialogProps) {
  const isOnTop = useIsOnTop(props.opened)
  const root = useFocusReturn(props.opened)
  const name = titleHidden ? { 'aria-label': title } : {}
  return (
    <Modal
      ref={root}
      size={width}
      closeOnEscape={isOnTop}
      title={titleHidden ? undefined : title}
      withCloseButton={!titleHidden}
      attributes={{ content: name }}
      styles={{ content: { height }, body: height && titleHidden ? { height: '100%' } : {} }}
      {...props}
    >
      {titleHidden && <CloseButton className={css.close} onClick={props.onClose} />}
      {children}
    </Modal>
  )
}

/**
 * Returns the focus to the element that had it before the dialog. Mantine does so only if the dialog is mounted before it
 * opens and until it has closed. The returned ref is for the dialog.
 */
function useFocusReturn(isOpen: boolean) {
  const root = useRef<HTMLDivElement>(null)
  const opener = useMemo(() => (isOpen ? document.activeElement : null), [isOpen])
  useEffect(() => {
    if (!(opener instanceof HTMLElement)) return
    return () => {
      setTimeout(() => {
        const { activeElement, body } = document
        if (activeElement !== body && !root.current?.contains(activeElement)) return
        // The buttons of a row exist for the focus only while the row has it.
        opener.parentElement?.closest<HTMLElement>('[role="treeitem"]')?.focus({ preventScroll: true })
        opener.focus({ preventScroll: true })
      }, FOCUS_RETURN_MS)
    }
  }, [opener])
  return root
}

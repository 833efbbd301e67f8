import { CloseButton, Modal, type ModalProps } from '@mantine/core'
import type { CSSProperties } from 'react'
import css from './dialog.module.css'
import { useIsOnTop } from './dialog-stack'

interface DialogProps extends Omit<ModalProps, 'title' | 'size'> {
  title: string
  /** Gives the title only to assistive technology, for content that needs no visible title. */
  titleHidden?: boolean
  width?: CSSProperties['width']
  height?: CSSProperties['height']
}

/** A dialog in front of the page. It closes by Escape, its button and a press outside; a second one may lie over it. */
export function Dialog({ title, titleHidden, width = 440, height, children, ...props }: DialogProps) {
  const isOnTop = useIsOnTop(props.opened)
  const name = titleHidden ? { 'aria-label': title } : {}
  return (
    <Modal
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

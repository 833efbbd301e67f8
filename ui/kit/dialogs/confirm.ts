import { modals } from '@mantine/modals'
import type { MouseEvent, ReactNode } from 'react'
import { storeMessage } from '../../common/texts'
import { putOnTop } from './dialog-stack'

interface Question {
  title: string
  text: ReactNode
  /** The word on the button that does it: "Delete", not "OK". */
  action: string
  /** The plain button; "Cancel" by default. */
  cancel?: string
  /** False for a question after which nothing is lost. */
  destructive?: boolean
}

/** The focus starts on the button that does nothing. */
const atFirst = { 'data-autofocus': true }

/** The second click of a double click on the button that has opened the dialog must not confirm it. */
const ignoringDoubleClick = {
  onClickCapture: (event: MouseEvent) => event.detail > 1 && event.stopPropagation(),
}

/** Asks before something is done. True only when the user pressed the button that does it. */
export function confirm({ title, text, action, cancel, destructive = true }: Question): Promise<boolean> {
  const takeOff = putOnTop()
  return new Promise((resolve) => {
    modals.openConfirmModal({
      title,
      children: text,
      labels: { confirm: action, cancel: cancel ?? storeMessage('sivu17', '取消') },
      confirmProps: { variant: 'filled', color: destructive ? 'red' : undefined, ...ignoringDoubleClick },
      cancelProps: atFirst,
      zIndex: 350, // above dialogs and floating boxes, which may ask too
      onConfirm: () => resolve(true),
      onClose() {
        takeOff()
        resolve(false)
      },
    })
  })
}

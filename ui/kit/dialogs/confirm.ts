import { modals } from '@mantine/modals'
import type { MouseEvent, ReactNode } from 'react'
import { storeMessage } from '../../common/texts'
import { putOnTop } from './dialog-stack'

interface Question {
  title: string
  text: ReactNode
  /** The label of the confirming button, which names the action: "Delete", not "OK". */
  action: string
  /** The label of the other button; "Cancel" by default. */
  cancel?: string
  /** False if nothing is lost by confirming. */
  destructive?: boolean
}

/** The cancelling button has the focus at first. */
const autoFocus = { 'data-autofocus': true }

/** The second click of a double click on the button that has opened the dialog must not confirm it. */
const ignoringDoubleClick = {
  onClickCapture: (event: MouseEvent) => event.detail > 1 && event.stopPropagation(),
}

/** Asks the user to confirm an action. Resolves to true only if the confirming button is pressed. */
export function confirm({ title, text, action, cancel, destructive = true }: Question): Promise<boolean> {
  const removeFromStack = putOnTop()
  return new Promise((resolve) => {
    modals.openConfirmModal({
      title,
      children: text,
      labels: { confirm: action, cancel: cancel ?? storeMessage('sivu17', '取消') },
      confirmProps: { variant: 'filled', color: destructive ? 'red' : undefined, ...ignoringDoubleClick },
      cancelProps: autoFocus,
      zIndex: 350, // Above dialogs and floating boxes, from which a question can be asked too.
      onConfirm: () => resolve(true),
      onClose() {
        removeFromStack()
        resolve(false)
      },
    })
  })
}

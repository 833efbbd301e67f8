import { Button } from '@mantine/core'
import { notifications } from '@mantine/notifications'
import { translateHostMessage } from '../../common/host-messages'

interface Toast {
  /** While one with this id is shown, no other comes beside it. */
  id?: string
  title?: string
  description?: string
  variant?: 'default' | 'success' | 'destructive'
  className?: string
  /** Milliseconds; Infinity keeps the notice until it is closed. */
  duration?: number
  action?: {
    label: string
    /** What the button does, for those who only hear it. */
    altText?: string
    onClick(): void
  }
}

const colors = { default: 'ink', success: 'green', destructive: 'red' }

const DURATION_MS = 4000
/** What went wrong takes longer to read, and somebody may want to copy it. */
const FAILURE_DURATION_MS = 10_000

/** A notice for what has no place on the screen. */
export function toast({ description: told = '', variant = 'default', duration, action, ...more }: Toast) {
  const time = duration ?? (variant === 'destructive' || action ? FAILURE_DURATION_MS : DURATION_MS)
  const description = translateHostMessage(told)
  const id = notifications.show({
    ...more,
    color: colors[variant],
    autoClose: Number.isFinite(time) ? time : false,
    message: action ? (
      <>
        {description}
        <Button
          size="xs"
          mt={description ? 8 : 4}
          display="block"
          aria-label={action.altText}
          onClick={() => {
            notifications.hide(id)
            action.onClick()
          }}
        >
          {action.label}
        </Button>
      </>
    ) : (
      description
    ),
  })
  return id
}

toast.success = (title: string, description?: string) => toast({ title, description, variant: 'success' })
/** A title alone may be what the host said. */
toast.error = (title: string, description?: string) =>
  toast({
    title: description === undefined ? translateHostMessage(title) : title,
    description,
    variant: 'destructive',
  })
toast.close = (id: string) => {
  notifications.hide(id)
}

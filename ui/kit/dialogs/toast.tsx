import { Button } from '@mantine/core'
import { notifications } from '@mantine/notifications'
import { describeError } from '../../common/errors/describe-error'
import { useText } from '../../common/texts'

interface Toast {
  /** While one with this id is shown, no other comes beside it. */
  id?: string
  title?: string
  /** A text, or the error that says why. */
  description?: unknown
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
export function toast({ description, variant = 'default', duration, action, ...more }: Toast) {
  const time = duration ?? (variant === 'destructive' || action ? FAILURE_DURATION_MS : DURATION_MS)
  const id = notifications.show({
    ...more,
    color: colors[variant],
    autoClose: Number.isFinite(time) ? time : false,
    message: action ? (
      <>
        <Description of={description} />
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
      <Description of={description} />
    ),
  })
  return id
}

/** An error follows a change of the language while the notice is shown. */
function Description({ of: told }: { of: unknown }) {
  useText()
  return describeError(told)
}

toast.success = (title: string, description?: string) => toast({ title, description, variant: 'success' })
/** `reason` is the error that says why, or a text. */
toast.error = (title: string, reason?: unknown) =>
  toast({
    title: reason === undefined ? describeError(title) : title,
    description: reason,
    variant: 'destructive',
  })
toast.close = (id: string) => {
  notifications.hide(id)
}

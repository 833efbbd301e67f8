import { Button } from '@mantine/core'
import { notifications } from '@mantine/notifications'
import type { ReactNode } from 'react'
import { reasonOf } from '../../../base/errors/coded-error'
import { describeError } from '../../common/errors/describe-error'
import { findServiceSettings } from '../../common/errors/service-settings'
import { storeMessage, useText } from '../../common/texts'
import css from './toast.module.css'

interface Toast {
  /** While a notice with this id is shown, no second one appears. */
  id?: string
  /** A text or an error. */
  title?: unknown
  /** A text, or the error that says why. */
  description?: unknown
  variant?: 'default' | 'success' | 'destructive'
  className?: string
  /** Milliseconds; Infinity keeps the notice until it is closed. */
  duration?: number
  action?: {
    label: string
    /** The label for screen readers. */
    altText?: string
    onClick(): void
  }
}

const colors = { default: 'ink', success: 'green', destructive: 'red' }

const DURATION_MS = 4000
/** Failures take longer to read, and the user may want to copy the text. */
const FAILURE_DURATION_MS = 10_000

/** Shows a notice, for messages that have no place of their own on the screen. */
export function toast({ title, description, variant = 'default', duration, action, ...more }: Toast) {
  const time = duration ?? (variant === 'destructive' || action ? FAILURE_DURATION_MS : DURATION_MS)
  const id = notifications.show({
    ...more,
    title: drawText(title),
    color: colors[variant],
    autoClose: Number.isFinite(time) ? time : false,
    message: action ? (
      <>
        {drawText(description)}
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
      drawText(description)
    ),
  })
  return id
}

/** Errors are drawn by a component, so that their text follows a change of the language. */
const drawText = (content: unknown): ReactNode =>
  !content || typeof content === 'string' ? (content as string | undefined) : <ErrorText error={content} />

function ErrorText({ error }: { error: unknown }) {
  const t = useText()
  const output = reasonOf(error)?.output
  if (!output) return describeError(error)
  return (
    <>
      {describeError(error)}
      <details className={css.output}>
        <summary>{t('sivu5033', '详细信息')}</summary>
        <pre>{output}</pre>
      </details>
    </>
  )
}

toast.success = (title: string, description?: string) => toast({ title, description, variant: 'success' })
/** `reason` is the error that says why, or a text. */
toast.error = (title: unknown, reason?: unknown) =>
  toast({ title, description: reason, variant: 'destructive', action: settingsAction(reason ?? title) })

/** Offers the settings of a service that has failed, if they can help. */
function settingsAction(failure: unknown): Toast['action'] {
  const onClick = findServiceSettings(failure)
  return onClick && { label: storeMessage('sivu71', '配置服务'), onClick }
}

toast.close = (id: string) => {
  notifications.hide(id)
}

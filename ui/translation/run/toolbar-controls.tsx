// A reader's toolbar control for a long job: a button that opens its panel, and a progress ring in its place while the
// job runs.
import { Button, Popover } from '@mantine/core'
import { useWindowEvent } from '@mantine/hooks'
import { CircleStop, Languages, type LucideIcon } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type CSSProperties, type KeyboardEvent, type ReactNode, useState } from 'react'
import { hasOpenDropdown } from '../../common/dropdowns'
import { customEvents, useBusEvent } from '../../common/events'
import { useText } from '../../common/texts'
import { IconButton } from '../../kit'
import css from './run.module.css'
import type { TranslationRun } from './translation-run'

const PANEL_WIDTH_PX = 400
/** A high panel has no room below a bar in the middle of the window, so it may cover the bar. */
const middlewares = { flip: false, shift: { crossAxis: true, padding: 8 } }

interface PanelButtonProps {
  label: string
  icon: LucideIcon
  disabled?: boolean
  /** Shows the label as well, where the bar has room. */
  withLabel?: boolean
  /** Whether this is the main button of an otherwise empty place. */
  isMain?: boolean
  /** The panel. It is mounted only while it is open. */
  children(close: () => void): ReactNode
}

export function PanelButton({ label, icon: Icon, disabled, withLabel, isMain, children }: PanelButtonProps) {
  const [isOpen, setOpen] = useState(false)
  const button = { disabled, 'aria-pressed': isOpen, onClick: () => setOpen(!isOpen) }
  const close = () => setOpen(false)
  useBusEvent(customEvents.showSetting, close)
  useBusEvent(customEvents.activeTab, close)
  // A click inside a reader's frame doesn't reach the popover as a click outside it.
  useBusEvent(customEvents.cancelSelected, close)
  const closeOnEscape = ({ key, currentTarget, nativeEvent }: KeyboardEvent) => {
    if (key === 'Escape' && !nativeEvent.isComposing && !hasOpenDropdown(currentTarget)) close()
  }
  // If the pressed button is removed, the focus goes to the body, and the panel gets no key events.
  useWindowEvent('keydown', ({ key }) => {
    if (isOpen && key === 'Escape' && document.activeElement === document.body) close()
  })
  return (
    <Popover
      opened={isOpen}
      // A press in a question that the panel has asked is no press outside the panel.
      onChange={(opened) => {
        if (!document.querySelector('[aria-modal="true"]')) setOpen(opened)
      }}
      position={isMain ? 'top' : 'bottom-end'} // The main button stands in the lower half of the window.
      middlewares={middlewares}
      width={PANEL_WIDTH_PX}
      closeOnEscape={false}
      trapFocus
      returnFocus
    >
      <Popover.Target>
        {withLabel || isMain ? (
          <Button
            {...(isMain ? { variant: 'filled' } : { variant: 'subtle', size: 'compact-sm' })}
            leftSection={<Icon size={16} />}
            {...button}
          >
            {label}
          </Button>
        ) : (
          <IconButton label={label} {...button}>
            <Icon size={16} />
          </IconButton>
        )}
      </Popover.Target>
      <Popover.Dropdown className={css.dropdown} onKeyDownCapture={closeOnEscape}>
        {children(close)}
      </Popover.Dropdown>
    </Popover>
  )
}

interface CancelGaugeProps {
  /** From 0 to 100. */
  progress: number
  /** "Cancel" by default. */
  label?: string
  disabled?: boolean
  onCancel(): void
}

export function CancelGauge({ progress, label, disabled, onCancel }: CancelGaugeProps) {
  const t = useText()
  return (
    <Button
      size="xs"
      className={css.gauge}
      style={{ '--progress': `${progress}%` } as CSSProperties}
      leftSection={<CircleStop size={14} />}
      disabled={disabled}
      onClick={onCancel}
    >
      {label ?? t('sivu17', '取消')} ({Math.floor(progress)}%)
    </Button>
  )
}

export const TranslationControl = observer(
  ({ run, ...button }: { run: TranslationRun } & Pick<PanelButtonProps, 'disabled' | 'children'>) => {
    const t = useText()
    if (run.isRunning) return <CancelGauge progress={run.progress} onCancel={run.cancel} />
    return <PanelButton label={t('sivu321', '翻译')} icon={Languages} {...button} />
  },
)

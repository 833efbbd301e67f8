import { Combobox, Input, InputBase, Popover, UnstyledButton } from '@mantine/core'
import { type KeyboardEvent, type ReactNode, useId, useRef, useState } from 'react'
import { cn } from '../../common/class-names'
import { IconButton, titleWhenCut } from '../../kit'
import type { PluginRecord } from '../plugin-records'
import { PluginLogo } from './plugin-logo'
import css from './plugin-option-selector.module.css'
import type { PluginServiceOption } from './service-options'

export interface PluginOptionAction {
  label: string
  icon: ReactNode
  onClick(): void
}

interface PluginOptionSelectorProps {
  label?: string
  placeholder: string
  options: PluginServiceOption[]
  selectedOption?: PluginServiceOption
  /** The manifest whose logo is shown instead of the selected option's. */
  selectedManifest?: PluginRecord
  onSelect(option: PluginServiceOption): void
  disabled?: boolean
  emptyState?: ReactNode
  /** Returns a button for the end of the row. It also works for plugins that are not installed. */
  getOptionAction?(option: PluginServiceOption): PluginOptionAction | undefined
  renderOptionSecondary?(option: PluginServiceOption): ReactNode
  className?: string
  triggerClassName?: string
  contentClassName?: string
  triggerIconClassName?: string
  optionIconClassName?: string
}

/** Chooses one of the installed plugins. Those that are only listed are shown dimmed. */
export function PluginOptionSelector(props: PluginOptionSelectorProps) {
  const { label, placeholder, options, selectedOption, selectedManifest = selectedOption?.manifest } = props
  const triggerId = useId()
  const trigger = useRef<HTMLButtonElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const [isOpen, setOpen] = useState(false)
  const close = () => {
    setOpen(false)
    trigger.current?.focus()
  }

  // The list is not inside the button and doesn't take the focus by itself, so the arrow keys move the focus into it.
  const onKeyDown = (event: KeyboardEvent) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) {
      event.preventDefault()
      setOpen(true)
      moveFocus(list.current, step)
    } else if (isOpen && (event.key === 'Escape' || event.key === 'Tab')) {
      close()
    }
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only listens to the keys of the buttons inside
    <div className={cn(css.picker, props.className)} onKeyDown={onKeyDown}>
      {label && <label htmlFor={triggerId}>{label}</label>}
      <Popover
        opened={isOpen}
        onChange={setOpen}
        width="target"
        position="bottom-start"
        offset={4}
        withRoles={false}
        withinPortal={false} // For a popover around the picker, a click into a portal would be a click outside.
        floatingStrategy="fixed"
      >
        <Popover.Target>
          <InputBase
            ref={trigger}
            id={triggerId}
            component="button"
            type="button"
            role="combobox"
            aria-label={label ? undefined : placeholder}
            aria-haspopup="dialog"
            aria-expanded={isOpen}
            data-mantine-stop-propagation={isOpen || undefined} // Escape then closes only the list, not a dialog around it.
            pointer
            disabled={props.disabled}
            className={css.field}
            classNames={{ input: cn(css.trigger, props.triggerClassName) }}
            leftSection={
              selectedManifest && (
                <PluginLogo plugin={selectedManifest} className={props.triggerIconClassName} />
              )
            }
            leftSectionPointerEvents="none"
            rightSection={<Combobox.Chevron />}
            rightSectionPointerEvents="none"
            onClick={() => setOpen(!isOpen)}
          >
            {selectedOption?.label ?? <Input.Placeholder>{placeholder}</Input.Placeholder>}
          </InputBase>
        </Popover.Target>
        <Popover.Dropdown
          ref={list}
          role="dialog"
          aria-label={label ?? placeholder}
          className={cn(css.list, props.contentClassName)}
          onClick={options.length ? undefined : close} // The empty state opens another screen.
        >
          {options.length === 0 && props.emptyState}
          {options.map((option) => (
            <OptionRow key={option.id} option={option} picker={props} onDone={close} />
          ))}
        </Popover.Dropdown>
      </Popover>
    </div>
  )
}

interface OptionRowProps {
  option: PluginServiceOption
  picker: PluginOptionSelectorProps
  onDone(): void
}

function OptionRow({ option, picker, onDone }: OptionRowProps) {
  const action = picker.getOptionAction?.(option)
  return (
    <div className={css.row}>
      <UnstyledButton
        className={css.option}
        disabled={!option.installed}
        aria-current={option.installed && option.id === picker.selectedOption?.id}
        data-mantine-stop-propagation
        onClick={() => {
          picker.onSelect(option)
          onDone()
        }}
      >
        <PluginLogo plugin={option.manifest} className={picker.optionIconClassName} />
        <span className={css.name}>
          <span {...titleWhenCut}>{option.label}</span>
          {picker.renderOptionSecondary?.(option)}
        </span>
      </UnstyledButton>
      {action && (
        <IconButton
          size="sm"
          radius="50%"
          label={action.label}
          data-mantine-stop-propagation
          onClick={() => {
            onDone()
            action.onClick()
          }}
        >
          {action.icon}
        </IconButton>
      )}
    </div>
  )
}

function moveFocus(list: HTMLElement | null, step: number) {
  const buttons = [...(list?.querySelectorAll<HTMLElement>('button:enabled') ?? [])]
  const current = buttons.indexOf(document.activeElement as HTMLElement)
  const next = current < 0 && step < 0 ? -1 : (current + step) % buttons.length
  buttons.at(next)?.focus()
}

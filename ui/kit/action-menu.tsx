import { Menu } from '@mantine/core'
import { Ellipsis, type LucideIcon } from 'lucide-react'
import { Fragment, type ReactNode, useRef, useState } from 'react'
import { useText } from '../common/texts'
import { FloatingBox } from './floating-box'
import { IconButton } from './icon-button'

export interface MenuAction {
  icon: LucideIcon
  text: string
  run?(): unknown
  /** Draws a box that opens in place of the menu, instead of running something at once. */
  box?(close: () => void): ReactNode
  isDestructive?: boolean
  /** A line separates this action from those above. */
  startsGroup?: boolean
}

/** A closing menu returns the focus after 10 ms. Anything that takes the focus earlier would lose it again. */
const FOCUS_RETURN_MS = 20

/** The button with three dots, which opens a menu of actions. */
export function ActionMenu({ actions }: { actions: MenuAction[] }) {
  const t = useText()
  const button = useRef<HTMLButtonElement>(null)
  const [box, setBox] = useState<{ action: MenuAction; place: DOMRect }>()
  const choose = (action: MenuAction) => {
    const place = button.current?.getBoundingClientRect()
    setTimeout(() => {
      if (action.box && place) setBox({ action, place })
      else action.run?.()
    }, FOCUS_RETURN_MS)
  }
  const close = () => setBox(undefined)
  return (
    <>
      <Menu position="bottom-end">
        <Menu.Target>
          <IconButton ref={button} size="sm" label={t('sivu161', '更多')} data-has-box={box && true}>
            <Ellipsis size={16} />
          </IconButton>
        </Menu.Target>
        <Menu.Dropdown>
          {actions.map((action) => (
            <Fragment key={action.text}>
              {action.startsGroup && <Menu.Divider />}
              <Menu.Item
                leftSection={<action.icon size={16} />}
                color={action.isDestructive ? 'red' : undefined}
                onClick={() => choose(action)}
              >
                {action.text}
              </Menu.Item>
            </Fragment>
          ))}
        </Menu.Dropdown>
      </Menu>
      {box && (
        <FloatingBox top={box.place.bottom} left={box.place.left} label={box.action.text} onClose={close}>
          {box.action.box?.(close)}
        </FloatingBox>
      )}
    </>
  )
}

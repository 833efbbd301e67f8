/*
 * Shows the current zoom on a button and offers fixed scales in a menu. Scales are fractions
 * outside and percentages inside, so choosing 125 reports 1.25.
 */
import { Button, Menu } from '@mantine/core'
import { Check } from 'lucide-react'
import { useText } from '../../../common/texts'
import css from './bars.module.css'

const SCALES_PERCENT = [50, 75, 100, 125, 150, 200]

interface ScaleMenuProps {
  /**
   * Undefined leaves the button without text.
   */
  scale?: number
  /** The position of the menu relative to its button. */
  position: 'top' | 'bottom'
  onChoose(scale: number): void
}

export function ScaleMenu({ scale, position, onChoose }: ScaleMenuProps) {
  const t = useText()
  // The label is rounded, but the check mark needs an exact match: a scale of 1.254 reads "125%"
  // and marks no item.
  const shown = scale === undefined ? '' : `${Math.round(scale * 100)}%`
  return (
    <Menu position={position}>
      <Menu.Target>
        <Button
          className={css.scale}
          variant="subtle"
          color="gray"
          size="xs"
          tabIndex={-1}
          aria-label={`${t('sivu2322', '缩放比例')} ${shown}`}
        >
          {shown}
        </Button>
      </Menu.Target>
      <Menu.Dropdown>
        {SCALES_PERCENT.map((percent) => (
          <Menu.Item
            key={percent}
            rightSection={percent / 100 === scale && <Check size={16} />}
            onClick={() => onChoose(percent / 100)}
          >
            {percent}%
          </Menu.Item>
        ))}
      </Menu.Dropdown>
    </Menu>
  )
}

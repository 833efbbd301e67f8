import { Menu, Slider } from '@mantine/core'
import { useDebouncedCallback } from '@mantine/hooks'
import { Check } from 'lucide-react'
import { Fragment, useState } from 'react'
import { useText } from '../../../common/texts'
import type { ContextMenuItem, ContextMenuModel } from '../../core/reader'
import { useReaderText } from '../reader-text'
import css from './context-menu.module.css'
import { PointMenu } from './point-menu'

interface ContextMenuProps {
  params: ContextMenuModel
  onClose(): void
}

const GAP_PX = 2

/** Draws a context menu of the reader from its model. */
export const ContextMenu = ({ params: { x, y, itemGroups }, onClose }: ContextMenuProps) => (
  <PointMenu x={x} y={y} offset={GAP_PX} className="context-menu" onClose={onClose}>
    {itemGroups.map((items, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a model never changes
      <Fragment key={index}>
        {index > 0 && <Menu.Divider />}
        {items.map((item, place) => {
          const Item = item.slider ? SliderMenuItem : Entry
          // biome-ignore lint/suspicious/noArrayIndexKey: a model never changes
          return <Item key={place} item={item} />
        })}
      </Fragment>
    ))}
  </PointMenu>
)

function Entry({ item }: { item: ContextMenuItem }) {
  const { label = '', disabled, checked, color, onCommand } = item
  const text = useReaderText()
  return (
    <Menu.Item
      disabled={disabled}
      aria-checked={checked}
      leftSection={color && <span className={css.swatch} style={{ background: color }} />}
      rightSection={checked && <Check size={16} />}
      // The command runs after the menu has closed, because whatever it opens would lose the focus to the closing menu.
      onClick={() => setTimeout(() => onCommand())}
    >
      {text(label)}
    </Menu.Item>
  )
}

const SLIDER_PAUSE_MS = 300

/** A menu entry with a slider over fixed steps. The initial value may lie between two of them. */
export function SliderMenuItem({ item }: { item: ContextMenuItem }) {
  const { steps = [], size = steps[0] ?? 0, disabled, onCommand } = item
  const t = useText()
  const [shown, show] = useState(size)
  const commandSoon = useDebouncedCallback(onCommand, { delay: SLIDER_PAUSE_MS, flushOnUnmount: true })
  return (
    <div className={css.slider}>
      <span>{t('sivu849', '大小')}:</span>
      <Slider
        thumbProps={{ 'aria-label': t('sivu849', '大小') }}
        label={null}
        min={0}
        max={steps.length - 1}
        disabled={disabled}
        value={nearestStep(steps, shown)}
        onChange={(step) => {
          const value = steps[step] ?? shown
          show(value)
          commandSoon(value)
        }}
      />
      <span>{shown.toFixed(1)}</span>
    </div>
  )
}

/** Returns the index of the nearest step, and of two equally near ones the lower. */
export const nearestStep = (steps: readonly number[], value: number) =>
  steps.reduce(
    (best, step, index) => (Math.abs(step - value) < Math.abs((steps[best] ?? 0) - value) ? index : best),
    0,
  )

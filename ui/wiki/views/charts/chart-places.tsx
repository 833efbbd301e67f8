/*
 * Lays out the places for bar, donut and trend charts, whose drawing code comes from a separate
 * module through a dynamic import. Bar names and the donut's legend are plain HTML rendered here,
 * so they don't depend on that module. Sizes come from shared constants, and deep comparison of
 * props spares a redraw when a parent passes new but equal arrays.
 */
import { ColorSwatch } from '@mantine/core'
import { isEqual } from 'es-toolkit'
import { memo } from 'react'
import { Page, PageCode, titleWhenCut } from '../../../kit'
import { FormulaText } from '../../../markdown'
import type { Count } from '../page-data'
import { sliceColor } from './chart-colors'
import type { BarsProps, DonutProps, TrendProps } from './charts'
import css from './charts.module.css'
import { AXIS_HEIGHT_PX, BAR_ROW_PX, DONUT_PX, TREND_HEIGHT_PX } from './sizes'

/**
 * The import of the props above is type-only and vanishes at build time. Importing a value from
 * there would load the drawing code together with this module.
 */
const charts = () => import('./charts')
const bars = new PageCode<BarsProps>(async () => (await charts()).Bars)
const donut = new PageCode<DonutProps>(async () => (await charts()).Donut)
const trend = new PageCode<TrendProps>(async () => (await charts()).Trend)

/** Memoised, since drawing a chart takes long. */
export const BarPlace = memo(
  (props: BarsProps) => (
    <div className={css.bars} style={{ height: props.bars.length * BAR_ROW_PX + AXIS_HEIGHT_PX }}>
      <ul style={{ lineHeight: `${BAR_ROW_PX}px` }}>
        {props.bars.map(({ label }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two bars may have the same name
          <li key={index} {...titleWhenCut}>
            <FormulaText text={label} />
          </li>
        ))}
      </ul>
      <Page code={bars} {...props} />
    </div>
  ),
  isEqual,
)

/**
 * Labels serve as React keys in the legend, so they must be unique within one donut.
 */
interface DonutPlaceProps {
  /** `legend` replaces the label beside the chart. */
  slices: readonly (Count & { legend?: string })[]
  /**
   * Colours repeat after this many slices: with 3, the slice at index 4 gets colour 4 % 3 = 1.
   * Keep it between 1 and the six shades that exist.
   */
  colorCount?: number
}

export const DonutPlace = memo(
  (props: DonutPlaceProps) => (
    <div className={css.donut}>
      <div style={{ width: DONUT_PX, height: DONUT_PX }}>
        <Page code={donut} {...props} size={DONUT_PX} />
      </div>
      <ul>
        {props.slices.map(({ label, legend, count }, index) => (
          <li key={label}>
            <ColorSwatch color={sliceColor(index, props.colorCount)} size={8} withShadow={false} />
            <span>{legend ?? label}</span>
            {count}
          </li>
        ))}
      </ul>
    </div>
  ),
  isEqual,
)

/**
 * The height is left out of the props because the box and the chart must get the same one.
 */
export const TrendPlace = memo(
  (props: Omit<TrendProps, 'height'>) => (
    <div style={{ height: TREND_HEIGHT_PX }}>
      <Page code={trend} {...props} height={TREND_HEIGHT_PX} />
    </div>
  ),
  isEqual,
)

// Loaded with the first chart, since the drawing library is as large as the rest of the page.
import '@mantine/charts/styles.layer.css'
import { BarChart, DonutChart, LineChart } from '@mantine/charts'
import type { Count } from '../page-data'
import { BAR_COLOR, sliceColor } from './chart-colors'
import { AXIS_HEIGHT_PX, BAR_ROW_PX } from './sizes'

/** Charts have no animation, so that they appear together with the text around them. */
const still = { isAnimationActive: false }
const tick = { fontSize: 12, fill: 'currentColor' }
const percentageAxis = { domain: [0, 100], ticks: [0, 25, 50, 75, 100], interval: 0 } as const
const MAX_TICKS = 5
const look = {
  gridColor: 'var(--line)',
  strokeDasharray: '0',
  textColor: 'var(--ink-soft)',
  tickLine: 'none',
} as const

export interface BarsProps {
  bars: readonly Count[]
  /** The unit of the bars' values. */
  unit: string
  /** Whether the values are percentages, which are shown on an axis from 0 to 100. */
  isPercentage?: boolean
}

/** Shows bars without their names, which stand beside the chart in lines of the same height. */
export const Bars = ({ bars, unit, isPercentage }: BarsProps) => (
  <BarChart
    {...look}
    h={bars.length * BAR_ROW_PX + AXIS_HEIGHT_PX}
    data={bars.map(({ label, count }) => ({ label, count }))}
    dataKey="label"
    orientation="vertical"
    series={[{ name: 'count', label: unit, color: BAR_COLOR }]}
    gridAxis="y"
    barChartProps={{ margin: { top: 0, right: 12, bottom: 0, left: 4 } }}
    barProps={{ ...still, barSize: 8, radius: [0, 2, 2, 0] }}
    valueFormatter={isPercentage ? (value) => `${value}%` : undefined}
    xAxisProps={{
      height: AXIS_HEIGHT_PX,
      tick,
      ...(isPercentage ? percentageAxis : { allowDecimals: false, tickCount: countTicks(bars) }),
    }}
    yAxisProps={{ hide: true, width: 0 }}
  />
)

/** Returns one tick for each value of a small count, since the axis would otherwise extend beyond the longest bar. */
const countTicks = (bars: readonly Count[]) =>
  Math.min(MAX_TICKS, 1 + Math.max(1, ...bars.map(({ count }) => count)))

export interface DonutProps {
  slices: readonly Count[]
  colorCount?: number
  size: number
}

export const Donut = ({ slices, colorCount, size }: DonutProps) => (
  <DonutChart
    data={slices.map(({ label, count }, index) => ({
      name: label,
      value: count,
      color: sliceColor(index, colorCount),
    }))}
    size={size}
    thickness={14}
    strokeWidth={slices.length > 1 ? 2 : 0}
    startAngle={90}
    endAngle={-270}
    pieProps={still}
  />
)

export interface TrendProps {
  points: readonly { date: string; value: number }[]
  unit: string
  height: number
}

export const Trend = ({ points, unit, height }: TrendProps) => (
  <LineChart
    {...look}
    h={height}
    data={[...points]}
    dataKey="date"
    series={[{ name: 'value', label: unit, color: 'var(--ink)' }]}
    curveType="monotone"
    valueFormatter={(value) => `${value}%`}
    lineProps={still}
    strokeWidth={1.5}
    dotProps={{ r: 2.5, strokeWidth: 0, fill: 'var(--ink)' }}
    xAxisProps={{ tick }}
    lineChartProps={{ margin: { top: 8 } }}
    yAxisProps={{ tick, ...percentageAxis, width: 44 }}
  />
)

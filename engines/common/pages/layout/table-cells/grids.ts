// Finds tables whose cells are parted by rules in both directions, and the borders of each cell.
import { range } from 'es-toolkit'
import {
  areaOf,
  areNear,
  type Box,
  boxAround,
  centerX,
  centerY,
  extend,
  heightOf,
  overlapX,
  widthOf,
} from '../../box'

/** The place of a cell. One that spans rows or columns has the numbers of the first and the last of them. */
export interface GridCell extends Box {
  rows: [first: number, last: number]
  columns: [first: number, last: number]
}

export interface Grid extends Box {
  cells: GridCell[]
  rowCount: number
  columnCount: number
}

/** The two lines of a double rule are nearer than this. */
const MAX_DOUBLE_RULE_GAP_PT = 3.5
const MAX_CORNER_GAP_PT = 2
/** Pages with more are graph paper, maps or hatchings, and would take long to follow. */
const MAX_RULES = 1000
const MAX_CELLS = 5000

/** Joins the borders that word processors draw for each cell. Returns the rules from top to bottom. */
export function joinLevelRules(rules: readonly Box[]): Box[] {
  // A map may have tens of thousands of rules, so each is only compared with those at its height.
  const byHeight = new Map<number, Box[]>()
  for (const rule of rules.filter((one) => widthOf(one) > heightOf(one)).sort((a, b) => a.left - b.left)) {
    const height = Math.round(centerY(rule))
    const continues = (other: Box) =>
      Math.abs(centerY(other) - centerY(rule)) < 1 && overlapX(other, rule) > -2
    const before = [height, height - 1, height + 1]
      .map((near) => byHeight.get(near)?.findLast(continues))
      .find(Boolean)
    const others = byHeight.get(height)
    if (before) extend(before, rule)
    else if (others) others.push(boxAround([rule]))
    else byHeight.set(height, [boxAround([rule])])
  }
  return [...byHeight.values()].flat().sort((a, b) => a.top - b.top)
}

/** Joins the pieces of upright rules, which TeX draws anew for each row. */
export const joinUprightRules = (rules: readonly Box[]): Box[] =>
  joinLevelRules(rules.map(turned)).map(turned)

const turned = ({ left, top, right, bottom }: Box): Box => ({
  left: top,
  top: left,
  right: bottom,
  bottom: right,
})

/** Rules that touch each other make one grid. A table may lack the borders at its left and right side. */
export function findGrids(rules: readonly Box[]): Grid[] {
  const [levels, uprights] = [joinLevelRules(rules), joinUprightRules(rules)]
  if (Math.max(levels.length, uprights.length) > MAX_RULES) return []
  const groups = levels.map((rule): { level: Box[]; upright: Box[] } => ({ level: [rule], upright: [] }))
  for (const upright of uprights) {
    const touched = groups.filter(({ level }) =>
      level.some((rule) => areNear(rule, upright, MAX_CORNER_GAP_PT)),
    )
    const [first, ...others] = touched
    if (!first) continue
    first.upright.push(upright)
    for (const other of others) {
      first.level.push(...other.level)
      first.upright.push(...other.upright)
      groups.splice(groups.indexOf(other), 1)
    }
  }
  return groups.flatMap(({ level, upright }) => toGrid(level, upright) ?? [])
}

/** Returns undefined for rules that enclose anything but the cells of at least two rows and two columns. */
function toGrid(level: readonly Box[], upright: readonly Box[]): Grid | undefined {
  if (level.length < 2 || !upright.length) return undefined
  const around = boxAround([...level, ...upright])
  const xs = edgesOf([around.left, ...upright.map(centerX), around.right])
  const ys = edgesOf([around.top, ...level.map(centerY), around.bottom])
  const [columnCount, rowCount] = [xs.length - 1, ys.length - 1]
  if (columnCount < 2 || rowCount < 2 || columnCount * rowCount > MAX_CELLS) return undefined

  const middleOf = (edges: number[], at: number) => ((edges[at] ?? 0) + (edges[at + 1] ?? 0)) / 2
  const isNear = (a: number, b = 0) => Math.abs(a - b) <= MAX_DOUBLE_RULE_GAP_PT
  const isParted = (row: number, column: number) =>
    upright.some(
      (rule) =>
        isNear(centerX(rule), xs[column]) && rule.top < middleOf(ys, row) && rule.bottom > middleOf(ys, row),
    )
  const isUnderlined = (row: number, column: number) =>
    level.some(
      (rule) =>
        isNear(centerY(rule), ys[row + 1]) &&
        rule.left < middleOf(xs, column) &&
        rule.right > middleOf(xs, column),
    )

  const taken = new Set<number>()
  const cells: GridCell[] = []
  for (const row of range(rowCount)) {
    for (const column of range(columnCount)) {
      if (taken.has(row * columnCount + column)) continue
      let [lastRow, lastColumn] = [row, column]
      while (lastColumn + 1 < columnCount && !isParted(row, lastColumn + 1)) lastColumn++
      while (lastRow + 1 < rowCount && !isUnderlined(lastRow, column)) lastRow++
      for (const below of range(row, lastRow + 1)) {
        for (const beside of range(column, lastColumn + 1)) {
          const isCut =
            taken.has(below * columnCount + beside) ||
            (beside > column && isParted(below, beside)) ||
            (below > row && isUnderlined(below - 1, beside))
          if (isCut) return undefined
          taken.add(below * columnCount + beside)
        }
      }
      const [left = 0, top = 0, right = 0, bottom = 0] = [
        xs[column],
        ys[row],
        xs[lastColumn + 1],
        ys[lastRow + 1],
      ]
      cells.push({ left, top, right, bottom, rows: [row, lastRow], columns: [column, lastColumn] })
    }
  }
  // A frame around the whole page may have a small table in its corner.
  const isFrame = cells.some((cell) => areaOf(cell) > areaOf(around) * 0.6)
  return isFrame || cells.length < 3 ? undefined : { ...around, cells, rowCount, columnCount }
}

function edgesOf(positions: number[]): number[] {
  const edges: number[] = []
  for (const position of positions.sort((a, b) => a - b))
    if (position - (edges.at(-1) ?? -Infinity) > MAX_DOUBLE_RULE_GAP_PT) edges.push(position)
  return edges
}

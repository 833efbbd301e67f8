import { useLayoutEffect, useRef, useState } from 'react'
import type { Tag } from '../../common/types'
import { TagLabel } from '../tags'
import css from './fitting-tags.module.css'

const GAP_PX = 4
/** The width of "+9" and the gap before it. */
const COUNT_PX = 28

/** Shows as many whole tags as fit, and the number of the others. */
export function FittingTags({ tags }: { tags: (Tag | undefined)[] }) {
  const row = useRef<HTMLSpanElement>(null)
  const [shown, setShown] = useState(tags.length)
  const texts = tags.map((tag) => tag?.text).join()

  // The observer is called after the layout, when reading the widths costs nothing.
  // biome-ignore lint/correctness/useExhaustiveDependencies: other texts have other widths
  useLayoutEffect(() => {
    const { current } = row
    if (!current) return
    const observer = new ResizeObserver(() => {
      const widths = [...current.querySelectorAll<HTMLElement>('.sivu-tag')].map((tag) => tag.offsetWidth)
      setShown(countFitting(widths, current.clientWidth))
    })
    observer.observe(current)
    return () => observer.disconnect()
  }, [texts])

  return (
    <span ref={row} className={css.tags}>
      {tags.map((tag, index) => (
        <TagLabel key={tag?.uuid ?? index} tag={tag} className={index < shown ? undefined : css.hidden} />
      ))}
      {shown < tags.length && <span className={css.count}>+{tags.length - shown}</span>}
    </span>
  )
}

/** Returns how many tags fit, but at least one, which may be cut off. */
export function countFitting(widths: number[], room: number): number {
  let count = 0
  let end = 0
  for (const [index, width] of widths.entries()) {
    const isLast = index === widths.length - 1
    end += width + (index ? GAP_PX : 0)
    if (end + (isLast ? 0 : COUNT_PX) > room) break
    count++
  }
  return Math.max(count, 1)
}

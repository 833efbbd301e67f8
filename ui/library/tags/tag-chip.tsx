import { observer } from 'mobx-react-lite'
import type { CSSProperties, ReactNode } from 'react'
import { cn } from '../../common/class-names'
import { useStores } from '../../common/inject'
import type { Tag } from '../../common/types'
import { titleWhenCut } from '../../kit'

interface TagChipProps {
  /** Its id. */
  tag: string
  /** Shown when there is no tag with this id. */
  defaultTag?: Tag
  className?: string
  /** Stands behind the text. */
  children?: ReactNode
}

export const TagChip = observer(function TagChip({ tag, defaultTag, className, children }: TagChipProps) {
  const { text, color } = useStores().tagStore.tags.get(tag) ?? defaultTag ?? {}
  const style = { '--tag': color || undefined } as CSSProperties
  return (
    <span className={cn('sivu-tag', className)} style={style} {...titleWhenCut}>
      {text}
      {children}
    </span>
  )
})

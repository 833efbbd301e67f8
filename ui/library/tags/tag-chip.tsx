import { observer } from 'mobx-react-lite'
import type { CSSProperties, ReactNode } from 'react'
import { cn } from '../../common/class-names'
import { useStores } from '../../common/inject'
import type { Tag } from '../../common/types'
import { titleWhenCut } from '../../kit'

interface TagLabelProps {
  tag?: Pick<Tag, 'text' | 'color'>
  className?: string
  /** Shown after the text. */
  children?: ReactNode
}

/** For lists, which look up all their tags at once. */
export function TagLabel({ tag, className, children }: TagLabelProps) {
  const style = { '--tag': tag?.color || undefined } as CSSProperties
  return (
    <span className={cn('sivu-tag', className)} style={style} {...titleWhenCut}>
      {tag?.text}
      {children}
    </span>
  )
}

interface TagChipProps extends Omit<TagLabelProps, 'tag'> {
  /** The id of the tag. */
  tag: string
  /** Shown when there is no tag with this id. */
  defaultTag?: Tag
}

export const TagChip = observer(function TagChip({ tag, defaultTag, ...props }: TagChipProps) {
  return <TagLabel tag={useStores().tagStore.tags.get(tag) ?? defaultTag} {...props} />
})

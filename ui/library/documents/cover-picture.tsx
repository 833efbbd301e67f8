import { type ReactNode, type SyntheticEvent, useState } from 'react'
import { cn } from '../../common/class-names'
import css from './document-cover.module.css'

interface CoverPictureProps {
  address: string
  className?: string
  /** In its place when there is none, or a damaged one. */
  children: ReactNode
}

export function CoverPicture({ address, className, children }: CoverPictureProps) {
  const [broken, setBroken] = useState('')
  if (!address || address === broken) return children
  return (
    <img
      className={cn(css.picture, className)}
      src={address}
      alt=""
      decoding="async"
      draggable={false}
      onLoad={showWhole}
      onError={() => setBroken(address)}
    />
  )
}

/** Not line by line, as it comes in. */
const showWhole = ({ currentTarget }: SyntheticEvent<HTMLElement>) => {
  currentTarget.dataset.whole = ''
}

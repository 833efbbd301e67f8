import { type ReactNode, type SyntheticEvent, useState } from 'react'
import { cn } from '../../common/class-names'
import css from './document-cover.module.css'

interface CoverPictureProps {
  address: string
  className?: string
  /** Shown instead when there is no picture or it cannot be loaded. */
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

/** The picture is hidden by CSS until it has loaded, so that it doesn't build up line by line. */
const showWhole = ({ currentTarget }: SyntheticEvent<HTMLElement>) => {
  currentTarget.dataset.whole = ''
}

import { type ComponentProps, useLayoutEffect, useRef } from 'react'
import { cn } from '../../common/class-names'
import css from './tick-box.module.css'

interface TickBoxProps extends ComponentProps<'input'> {
  isMixed?: boolean
}

/** Looks as the kit's check box but costs a tenth of it: a table draws many while it scrolls. */
export function TickBox({ isMixed = false, className, ...props }: TickBoxProps) {
  const box = useRef<HTMLInputElement>(null)
  useLayoutEffect(() => {
    if (box.current) box.current.indeterminate = isMixed
  }, [isMixed])
  return (
    <input
      ref={box}
      type="checkbox"
      className={cn('table-selected-popover', css.box, className)}
      {...props}
    />
  )
}

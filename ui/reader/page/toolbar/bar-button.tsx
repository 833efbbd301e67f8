import type { ComponentProps } from 'react'
import { IconButton } from '../../../kit'

/** A button in a group of the reader. Tab moves between groups (`data-tabstop`), and arrow keys move within a group. */
export const BarButton = (props: ComponentProps<typeof IconButton>) => <IconButton tabIndex={-1} {...props} />

import type { ComponentProps } from 'react'
import { IconButton } from '../../../kit'

/** A button of a group: Tab leads from group to group (`data-tabstop`), and within one the arrow keys. */
export const BarButton = (props: ComponentProps<typeof IconButton>) => <IconButton tabIndex={-1} {...props} />

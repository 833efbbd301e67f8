import { HomePage } from '../../library/home'
import { ActionCards } from './action-cards'

/** The library's home page, with the cards that lead into other areas. */
export const HomeScreen = () => <HomePage actions={<ActionCards />} />

import { HomePage } from '../../library/home'
import { MediaLinkBox } from '../../tasks'
import { ActionCards } from './action-cards'

/** The library's home page, with the cards that lead into other areas. */
export const HomeScreen = () => (
  <HomePage
    actions={
      <>
        <MediaLinkBox />
        <ActionCards />
      </>
    }
  />
)

import { useLocation } from 'react-router'
import { useText } from '../../common/texts'
import { findRouteByAbsolutePath } from '../routes/lookup'
import css from './page-tabs.module.css'
import { translateTabTitle } from './titles'

/** Menu pages share one tab, which says where one is. */
export function PageTabs() {
  const t = useText()
  const { pathname } = useLocation()
  const route = findRouteByAbsolutePath(pathname)
  return (
    <div className={css.tabs}>
      {route?.isMenu && (
        <div className={css.tab} data-active>
          <span>{translateTabTitle(t, route.title, true)}</span>
        </div>
      )}
    </div>
  )
}

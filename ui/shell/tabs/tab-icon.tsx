import { KindIcon } from '../../kit'
import type { TabPage } from '../../navigation'
import { findRouteByAbsolutePath } from '../routes/lookup'

/** The icon of a document's kind, or of a page that shows no document. */
export function TabIcon({ tab: { url, classify } }: { tab: TabPage }) {
  const RouteIcon = findRouteByAbsolutePath(url)?.icon
  return RouteIcon && !classify ? <RouteIcon size={16} /> : <KindIcon kind={classify} />
}

/*
 * Draws a sidebar group with one row for each entry of a fixed list. A click navigates to the
 * entry's address, and the row whose address equals the current path is marked as active.
 */
import { useLocation } from 'react-router'
import { Icon } from '../../common/icon'
import { navigate } from '../../common/navigate'
import { useText } from '../../common/texts'
import { SidebarGroup, SidebarRow } from '../../kit'

/**
 * The id is both the row's key and the end of its address, so it must be unique: `arxiv` leads to
 * `/sivu/rss/arxiv`.
 */
const subscriptions = [{ id: 'arxiv', name: 'Arxiv' }]

export function NavRSSSubscriptions() {
  const t = useText()
  const { pathname } = useLocation()
  return (
    <SidebarGroup label={t('sivu176', '订阅')}>
      {subscriptions.map(({ id, name }) => (
        <SidebarRow
          key={id}
          role="link"
          icon={<Icon icon="academicons:arxiv" size={16} />}
          label={name}
          active={pathname === `/sivu/rss/${id}`}
          onClick={() =>
            navigate(`/sivu/rss/${id}`, { state: { target: 'rss', title: name, subscriptionId: id } })
          }
        />
      ))}
    </SidebarGroup>
  )
}

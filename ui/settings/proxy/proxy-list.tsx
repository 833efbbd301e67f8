import { CheckIcon, Radio } from '@mantine/core'
import { Trash2 } from 'lucide-react'
import { maskProxyPassword } from '../../../base/proxy-login'
import { useText } from '../../common/texts'
import type { ProxyEntry } from '../../common/types'
import { IconButton } from '../../kit'
import css from './http-proxy.module.css'

interface ProxyListProps {
  entries: ProxyEntry[]
  onSelect(entry: ProxyEntry): void
  onDelete(entry: ProxyEntry): void
}

/** The user's proxies, of which one is in use. */
export function ProxyList({ entries, onSelect, onDelete }: ProxyListProps) {
  const t = useText()
  return entries.map((entry, index) => {
    const address = `${maskProxyPassword(entry.hostname)}:${entry.port ?? ''}`
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: the list may contain the same proxy twice
      <div key={index} className={css.entry}>
        <Radio
          className={css.choice}
          name="proxy" // With a common name, the arrow keys move between the proxies.
          icon={CheckIcon}
          checked={entry.active ?? false}
          onChange={() => onSelect(entry)}
          label={
            <>
              <b>{entry.type}</b> {address}
            </>
          }
        />
        <IconButton
          ignoresDoubleClick
          size="sm"
          label={`${t('sivu18', '删除')} ${address}`}
          onClick={() => onDelete(entry)}
        >
          <Trash2 size={16} />
        </IconButton>
      </div>
    )
  })
}

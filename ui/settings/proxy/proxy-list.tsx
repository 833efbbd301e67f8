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

/** One of them is in use. */
export function ProxyList({ entries, onSelect, onDelete }: ProxyListProps) {
  const t = useText()
  return entries.map((entry, index) => {
    const address = `${maskProxyPassword(entry.hostname)}:${entry.port ?? ''}`
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: the same proxy may stand there twice
      <div key={index} className={css.entry}>
        <Radio
          className={css.choice}
          name="proxy" // so that the arrow keys go from one to the next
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

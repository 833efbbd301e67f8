/*
 * Collects the type, host name and port of a proxy in a popover form and passes them to the
 * parent's onAdd. The fields all write into one entry object, which is state of AddProxy itself
 * and not of the popover's content, so closing the popover does not clear it. Submitting waits for
 * onAdd: success shows a toast and closes the popover, while a rejection shows the error and
 * leaves the form open for another try.
 */
import { Button, Group, NumberInput, Popover, SegmentedControl, TextInput } from '@mantine/core'
import { Plus } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { useText } from '../../common/texts'
import type { ProxyEntry } from '../../common/types'
import { toast } from '../../kit'

/**
 * An empty string as port means that none was entered. The cast widens the type because the number
 * field may report a string as well as a number.
 */
const emptyEntry = { type: 'http', hostname: '', port: '' as string | number }

interface AddProxyProps {
  /** Resolves when the entry is stored. */
  onAdd(entry: ProxyEntry): Promise<void>
}

/** A button that opens a form for a new proxy. The form keeps its input when it closes. */
export function AddProxy({ onAdd }: AddProxyProps) {
  const t = useText()
  const [isOpen, setOpen] = useState(false)
  const [entry, setEntry] = useState(emptyEntry)
  const save = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    const { port, ...place } = entry
    try {
      // An empty port is left out, since Number('') would store it as 0. A port of '8080' is
      // stored as the number 8080.
      await onAdd({ ...place, ...(port !== '' && { port: Number(port) }) } as ProxyEntry)
      toast.success(t('sivu242', '保存成功'))
      setOpen(false)
    } catch (error) {
      toast.error(t('sivu243', '保存失败'), error)
    }
  }
  return (
    <Popover opened={isOpen} onChange={setOpen} position="bottom-start" width={320} trapFocus returnFocus>
      <Popover.Target>
        <Button leftSection={<Plus size={16} />} onClick={() => setOpen(!isOpen)}>
          {t('sivu907', '新增')}
        </Button>
      </Popover.Target>
      <Popover.Dropdown>
        <form onSubmit={save}>
          <SegmentedControl
            fullWidth
            mb={12}
            data={[
              { value: 'http', label: 'Http(s)' },
              { value: 'socks5', label: 'Socks5' },
            ]}
            value={entry.type}
            onChange={(type) => setEntry({ ...entry, type })}
          />
          <TextInput
            label={t('sivu3871', '主机名')}
            data-autofocus
            mb={12}
            value={entry.hostname}
            onChange={(event) => setEntry({ ...entry, hostname: event.currentTarget.value })}
          />
          <NumberInput
            label={t('sivu3872', '端口')}
            min={1}
            max={65_535}
            allowDecimal={false}
            thousandSeparator=""
            hideControls
            value={entry.port}
            onChange={(port) => setEntry({ ...entry, port })}
          />
          <Group justify="flex-end" gap={8} mt={16}>
            <Button onClick={() => setOpen(false)}>{t('sivu17', '取消')}</Button>
            <Button type="submit" variant="filled">
              {t('sivu783', '保存')}
            </Button>
          </Group>
        </form>
      </Popover.Dropdown>
    </Popover>
  )
}

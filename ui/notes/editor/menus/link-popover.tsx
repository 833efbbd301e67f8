import { Button, TextInput } from '@mantine/core'
import { ExternalLink, Globe, Unlink } from 'lucide-react'
import { useState } from 'react'
import { isHttpUrl } from '../../../common/addresses'
import { useStores } from '../../../common/inject'
import { isSafeLink, openOutsideLink } from '../../../common/outside-links'
import { useText } from '../../../common/texts'
import { IconButton } from '../../../kit'
import { openWebPage } from '../../../navigation'
import css from './link-popover.module.css'

interface LinkPopoverProps {
  href?: string
  /**
   * Receives an address without outer spaces that is never empty and has a scheme.
   */
  onApply(href: string): void
  onRemove(): void
}

export function LinkPopover({ href = '', onApply, onRemove }: LinkPopoverProps) {
  const t = useText()
  const { dataStore } = useStores()
  // `href` is read only at the first render. A mounted form keeps its text when `href` changes, so
  // it has to be mounted again to show another link.
  const [address, setAddress] = useState(href)
  const isComplete = /^[a-z][a-z\d+.-]*:/i.test(address.trim())
  return (
    <form
      className={css.form}
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load the page anew.
        event.preventDefault()
        if (address.trim()) onApply(isComplete ? address.trim() : `https://${address.trim()}`)
      }}
    >
      <TextInput
        data-autofocus
        className={css.address}
        aria-label={t('sivu401', '输入网址')}
        placeholder={t('sivu397', '粘贴链接…')}
        value={address}
        onChange={(event) => setAddress(event.currentTarget.value)}
      />
      <Button type="submit" disabled={!address.trim()}>
        {t('sivu398', '应用链接')}
      </Button>
      {href && (
        <>
          <IconButton
            label={t('sivu399', '在新窗口打开')}
            disabled={!isSafeLink(href)}
            onClick={() => openOutsideLink(href)}
          >
            <ExternalLink size={16} />
          </IconButton>
          <IconButton
            label={t('sivu403', '在新标签页打开')}
            disabled={!isHttpUrl(href)}
            onClick={() =>
              openWebPage(
                href,
                dataStore.originFileData.find(({ link }) => link === href),
              )
            }
          >
            <Globe size={16} />
          </IconButton>
          <IconButton label={t('sivu400', '移除链接')} onClick={onRemove}>
            <Unlink size={16} />
          </IconButton>
        </>
      )}
    </form>
  )
}

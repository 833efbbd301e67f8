/*
 * Draws the controls above a web page and passes the user's actions to its `LinkPage`. What they
 * show comes from that page: its state, its library record and its translation. The components are
 * observers because the page replaces its state object on each change, and they must read it while
 * rendering to follow that. The only state kept here is whether the save dialog is open.
 */
import { Button, Menu } from '@mantine/core'
import {
  ArrowLeft,
  ArrowRight,
  BookmarkPlus,
  CircleStop,
  Ellipsis,
  Languages,
  MessageCircle,
  Printer,
  RotateCw,
  Undo2,
} from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useText } from '../../common/texts'
import { IconButton } from '../../kit'
import { BLANK_LINK_ID } from '../../navigation'
import { PanelButton, TranslatePanel } from '../../translation'
import { ReaderBar } from '../reader-bar'
import { AddressField } from './address-field'
import type { LinkPage } from './link-page'
import { SaveLinkDialog } from './save-link-dialog'

export const LinkToolbar = observer(({ page }: { page: LinkPage }) => {
  const t = useText()
  // The session's methods are passed on as bare handlers, so they must work without a `this` from
  // the caller. `openLinkTab` is an ordinary method and needs the arrow function around it.
  const { session, state } = page
  return (
    <ReaderBar>
      <IconButton label={t('sivu2930', '后退')} disabled={!state.canGoBack} onClick={session.goBack}>
        <ArrowLeft size={16} />
      </IconButton>
      <IconButton label={t('sivu2931', '前进')} disabled={!state.canGoForward} onClick={session.goForward}>
        <ArrowRight size={16} />
      </IconButton>
      <IconButton label={t('sivu2774', '重新加载')} onClick={session.refresh}>
        <RotateCw size={16} />
      </IconButton>
      <AddressField
        address={state.address}
        history={state.history}
        isLoading={state.isLoading}
        autoFocus={page.fileId === BLANK_LINK_ID}
        onSubmit={(address) => page.openLinkTab(address)}
        onRemove={session.removeUrlFromHistory}
      />
      <SaveControl page={page} />
      <TranslateControl page={page} />
      <MoreMenu page={page} />
    </ReaderBar>
  )
})

/**
 * The button is there only while the library has no record of the shown address. The dialog stands
 * outside that condition, so it stays mounted when saving creates the record and the button goes.
 */
const SaveControl = observer(({ page }: { page: LinkPage }) => {
  const t = useText()
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      {!page.linkFile && (
        <Button
          size="xs"
          variant="subtle"
          flex="none"
          leftSection={<BookmarkPlus size={16} />}
          disabled={!page.state.hasBeenReady}
          onClick={() => setOpen(true)}
        >
          {t('sivu778', '添加到 Sivu')}
        </Button>
      )}
      {isOpen && <SaveLinkDialog page={page} onClose={() => setOpen(false)} />}
    </>
  )
})

/**
 * Shows one of three controls, and the order of the checks matters: a running translation can be
 * cancelled even if an earlier one is shown, and the panel is offered only if neither applies.
 */
const TranslateControl = observer(({ page }: { page: LinkPage }) => {
  const t = useText()
  const { run, shown } = page.translation
  if (run.isRunning) {
    return (
      <Button size="xs" flex="none" leftSection={<CircleStop size={16} />} onClick={run.cancel}>
        {t('sivu17', '取消')}
      </Button>
    )
  }
  if (shown) {
    return (
      <Button
        size="xs"
        variant="subtle"
        flex="none"
        leftSection={<Undo2 size={16} />}
        onClick={page.showOriginal}
      >
        {t('sivu695', '切换原文')}
      </Button>
    )
  }
  // A page that is not in the library has no record, so the panel gets the tab's id and title in
  // its place.
  const curFile = page.linkFile ?? { fileId: page.fileId, name: page.state.title, classify: 'link' as const }
  return (
    <PanelButton label={t('sivu321', '翻译')} icon={Languages}>
      {(close) => (
        <TranslatePanel
          onlyTranslate
          from="link"
          curFile={curFile}
          startTranslate={(params) => {
            // The panel is closed first, because this control is drawn anew without it once the
            // run has started. Before the first complete document, `translateWebPage` reports a
            // failure and starts nothing.
            close()
            page.translateWebPage(params)
          }}
        />
      )}
    </PanelButton>
  )
})

/**
 * The menu opens only after the first complete document, and stays available while later pages
 * load. During saving or printing `isBusy` blocks just the print item; sending the text to the
 * chat remains possible.
 */
const MoreMenu = observer(({ page }: { page: LinkPage }) => {
  const t = useText()
  const { hasBeenReady, isBusy } = page.state
  return (
    <Menu position="bottom-end">
      <Menu.Target>
        <IconButton label={t('sivu775', '更多选项')} disabled={!hasBeenReady}>
          <Ellipsis size={16} />
        </IconButton>
      </Menu.Target>
      <Menu.Dropdown>
        <Menu.Item leftSection={<Printer size={16} />} disabled={isBusy} onClick={page.printWebPage}>
          {t('sivu776', '保存页面')}
        </Menu.Item>
        <Menu.Item leftSection={<MessageCircle size={16} />} onClick={page.sendToChat}>
          {t('sivu777', '问答')}
        </Menu.Item>
      </Menu.Dropdown>
    </Menu>
  )
})

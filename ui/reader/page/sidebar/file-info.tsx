/*
 * Shows the details of the open file in titled sections of label and value, with a button that
 * opens its folder. Most values come from `curFile`, while the numbers of pages and annotations
 * come from the reader state and follow it because the component is an observer. Text fields go
 * through `asText`, so a value of another type counts as missing.
 */
import { Button } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { formatFileSize, toTime } from '../../../common/formats'
import { host } from '../../../common/host'
import { useStores } from '../../../common/inject'
import { toDocumentLanguage } from '../../../common/languages'
import { currentLanguage, useText } from '../../../common/texts'
import { titleWhenCut } from '../../../kit'
import { TagChip } from '../../../library'
import type { ReaderUIProps } from '../../core/reader'
import css from './file-info.module.css'

export const FileInfo = observer(({ reader }: { reader: ReaderUIProps }) => {
  const t = useText()
  const { workspaceStore } = useStores()
  const { curFile, state } = reader
  const { title, author, description, size, mTime, tags = [], isFavorate } = curFile
  const unknown = t('sivu818', '未知')
  // The `..` after the file's path leads to the folder that contains it: `/w/a.pdf` followed by
  // `..` is `/w`.
  const openFolder = () => {
    const { workspaceId = '', path } = curFile
    return host.openFolderDialog([workspaceStore.getFullPath(workspaceId, path), '..'])
  }
  // A title or author of blanks is trimmed to an empty string, which `||` replaces by the text for
  // unknown; `??` would let it through as an empty row. A blank description leaves out its row,
  // and a missing `mTime` its whole section. The page count shows 0 until the view has reported
  // one.
  return (
    <div className={css.info}>
      <Section title={t('sivu817', '基本信息')}>
        <Row label={t('sivu427', '标题')}>{asText(title) || unknown}</Row>
        <Row label={t('sivu847', '作者')}>{asText(author) || unknown}</Row>
        <Row label={t('sivu819', '文件大小')}>{formatFileSize(size)}</Row>
        <Row label={t('sivu820', '页数')}>
          {t('sivu532', '{{count}}页', { count: state.primaryViewStats.pagesCount ?? 0 })}
        </Row>
      </Section>
      {mTime && (
        <Section title={t('sivu821', '时间信息')}>
          <Row label={t('sivu822', '修改时间')}>
            {new Date(toTime(mTime)).toLocaleString(toDocumentLanguage(currentLanguage()))}
          </Row>
        </Section>
      )}
      <Section title={t('sivu823', '标签与描述')}>
        <Row label={t('sivu227', '标签')}>
          {tags.length ? tags.map((tag) => <TagChip key={tag} tag={tag} />) : t('sivu824', '0个标签')}
        </Row>
        {asText(description) && <Row label={t('sivu825', '描述')}>{asText(description)}</Row>}
      </Section>
      <Section title={t('sivu826', '状态信息')}>
        <Row label={t('sivu827', '收藏状态')}>
          {isFavorate ? t('sivu828', '已收藏') : t('sivu829', '未收藏')}
        </Row>
        <Row label={t('sivu830', '标注数量')}>
          {t('sivu498', '{{count}}个', { count: state.annotations.length })}
        </Row>
      </Section>
      <Button fullWidth tabIndex={-1} onClick={openFolder}>
        {t('sivu127', '打开文件夹')}
      </Button>
    </div>
  )
})

/**
 * Children have to be `Row`s, because they are placed directly in the `dl`.
 */
const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section>
    <h6>{title}</h6>
    <dl>{children}</dl>
  </section>
)

/**
 * HTML allows a `div` around a pair of `dt` and `dd` inside a `dl`, so each pair can be styled as
 * one row.
 */
const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className={css.row}>
    <dt>{label}</dt>
    <dd {...titleWhenCut}>{children}</dd>
  </div>
)

/** Other programs may have stored values of any type in these fields. */
const asText = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

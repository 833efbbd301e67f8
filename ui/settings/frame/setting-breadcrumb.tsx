import { Anchor, Breadcrumbs } from '@mantine/core'
import { ChevronRight } from 'lucide-react'
import { type TextPair, useText } from '../../common/texts'
import type { PathItem } from '../../kit'
import css from './setting-panel.module.css'

interface SettingBreadcrumbProps {
  /** The name of the shown page. */
  label: TextPair | undefined
  path: PathItem[]
  onReset(): void
}

/** The path from the settings to the inner view that is shown. A click on a step returns to it. */
export function SettingBreadcrumb({ label, path, onReset }: SettingBreadcrumbProps) {
  const t = useText()
  const page: PathItem = { label: label ? t(...label) : '' }
  if (path.length) page.onClick = path[0]?.onClick ?? onReset
  const crumbs = [{ label: t('sivu191', '设置') }, page, ...path]
  return (
    <Breadcrumbs className={css.crumbs} separator={<ChevronRight size={12} />} separatorMargin={8}>
      {crumbs.map(({ label, onClick }, index) =>
        onClick ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: steps have no id
          <Anchor key={index} component="button" className={css.crumb} onClick={onClick}>
            {label}
          </Anchor>
        ) : (
          // biome-ignore lint/suspicious/noArrayIndexKey: steps have no id
          <span key={index} className={css.crumb}>
            {label}
          </span>
        ),
      )}
    </Breadcrumbs>
  )
}

/*
 * Lists what a backup contains: its type, the number of workspaces, and whether application data
 * and plugin settings are in it.
 */
import { Badge } from '@mantine/core'
import { useText } from '../../common/texts'
import type { BackupContent } from '../../common/types'
import css from './setting-backup.module.css'

const mark = (isThere: boolean) => (isThere ? '✅' : '❌')

/**
 * Works from `content` alone and keeps no state. The closing hint about merging and overwriting
 * needs both a full backup and application data in it. A file backup ends with the list.
 */
export function BackupFacts({ content }: { content: BackupContent }) {
  const t = useText()
  const { isFullBackup, workspaceCount, hasSivuData, hasPluginData } = content
  return (
    <section className={css.facts} aria-label={t('sivu1001', '备份信息')}>
      <b>{t('sivu1001', '备份信息')}</b>
      <dl>
        <dt>{t('sivu1002', '备份类型')}:</dt>
        <dd>
          <Badge variant="light">
            {isFullBackup ? t('sivu1003', '完整备份') : t('sivu1004', '文件备份')}
          </Badge>
        </dd>
        <dt>{t('sivu1005', '工作空间数量')}:</dt>
        <dd>{workspaceCount}</dd>
        <dt>{t('sivu1006', '包含应用数据')}:</dt>
        <dd>{mark(hasSivuData)}</dd>
        <dt>{t('sivu1007', '包含插件配置')}:</dt>
        <dd>{mark(hasPluginData)}</dd>
      </dl>
      {isFullBackup && hasSivuData && (
        <p className={css.hint}>
          {t('sivu1008', '工作空间配置将合并')} · {t('sivu1009', '其他文件将覆盖')}
        </p>
      )}
    </section>
  )
}

/*
 * Turns a code into display text: none gives an empty string, two have fixed texts, others are
 * looked up below `workspace.`.
 */
import { type LookUp, lookUpKey } from '../../common/texts'

/** Translates the host's messages about workspaces. */
export function translateWorkspaceBackendMessage(t: LookUp, code?: string): string {
  if (!code) return ''
  if (code === 'workspace already exist') return t('sivu223', '该路径已有工作空间库：')
  if (code === 'folder file unexist') return t('sivu224', '导入包中缺少有效的文件夹或文件数据，无法导入。')
  return lookUpKey(`workspace.${code}`, code)
}

import { type LookUp, lookUpKey, type TextPair } from '../../common/texts'
import { BLANK_LINK_ID, type TabPage } from '../../navigation'

/** Texts of menu pages by the kind of their tab. Open tabs store the key instead of the text, so they follow the language. */
export const MENU_I18N: Record<string, TextPair> = {
  home: ['sivu187', '首页'],
  aiChat: ['sivu188', 'AI 问答'],
  batchTasks: ['sivu189', '任务管理'],
  trash: ['sivu190', '回收站'],
  setting: ['sivu191', '设置'],
  note: ['sivu125', '笔记'],
}

const speech: TextPair = ['sivu123', '文本转语音']
export const MENU_SIVU_DEFAULT = new Map<string, string>([...Object.values(MENU_I18N), speech])

/** Returns the title of a tab or an entry of the main menu: a document's own name, or the text of a menu page. */
export function translateTabTitle(t: LookUp, title: string | undefined, isMenu: boolean): string {
  const untitled = () => t('sivu106', '未命名')
  if (!title) return untitled()
  if (!isMenu) return title.trim() ? title : untitled()
  if (Object.hasOwn(MENU_I18N, title)) return t(...(MENU_I18N[title] as TextPair))
  return lookUpKey(title, MENU_SIVU_DEFAULT.get(title) ?? title)
}

/** Folders and subscriptions share the tab of the menu pages, but their names are never translated: "home" stays "home". */
export function tabLabel(t: LookUp, { title, isMenu, folderId, subscriptionId, classify }: TabPage): string {
  if (classify === 'link' && title === BLANK_LINK_ID) return t('sivu3870', '新网页')
  return translateTabTitle(t, title, Boolean(isMenu && !folderId && !subscriptionId))
}

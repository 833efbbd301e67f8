/*
 * Loads the skills and their folders from the host and offers the actions that change them. The
 * inner functions simply throw, and the wrappers returned at the end turn an error into a toast
 * with a title that suits the action. Successful changes end in finish, which reads the library
 * again. Failures while loading are only logged.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { restoreError } from '../../../base/errors/coded-error'
import type { IpcResult, SettingsRecord } from '../../../bridge/records'
import type { AgentSkill, SkillRoots } from '../../../bridge/skills'
import { describeError } from '../../common/errors/describe-error'
import { host } from '../../common/host'
import { useText } from '../../common/texts'
import { confirm, toast } from '../../kit'

export type SkillLibrary = ReturnType<typeof useSkillLibrary>

/** The skills that the user can manage, and the page's actions. Each action reports its outcome in a toast. */
export function useSkillLibrary() {
  const t = useText()
  const [skills, setSkills] = useState<AgentSkill[]>()
  const [roots, setRoots] = useState<SkillRoots>()
  const [isLoading, setLoading] = useState(true)
  // The number of the newest refresh. A ref lets a refresh that is still waiting see the current
  // number, and changing it causes no render.
  const latestLoad = useRef(0)

  // Keeps its identity between renders, so the effect below loads the library once and not after
  // each render.
  const refresh = useCallback(async () => {
    const load = ++latestLoad.current
    setLoading(true)
    // Each request handles its own failure, so one of them can fail without losing the result of
    // the other.
    const [listed, roots] = await Promise.all([
      dataOf(host.agent.listSkills()).catch(logFailure),
      dataOf(host.agent.getSkillRoots()).catch(logFailure),
    ])
    // If refresh 2 starts while refresh 1 waits, refresh 1 finds 2 here and drops its result. The
    // loading state is then left for refresh 2 to end.
    if (load !== latestLoad.current) return
    // A failed request gives an empty list, which ends the first loading display. Skills with the
    // source 'app' are left out.
    setSkills((listed ?? []).filter(({ source }) => source !== 'app'))
    // After a failure the folders known so far are kept.
    if (roots) setRoots(roots)
    setLoading(false)
  }, [])
  useEffect(() => void refresh(), [refresh])

  const failure = (title: string) => (error: unknown) =>
    void toast.error(title, describeError(error) || t('sivu7', '未知错误'))

  async function finish(notice: string) {
    // The list is read again first, so the notice appears when the page is up to date.
    await refresh()
    toast.success(notice)
  }

  async function saveSetting(change: Partial<SettingsRecord['agentSkill']>) {
    // The setting is written as a whole, so the value that does not change is taken from the
    // loaded roots. The change is spread last and wins.
    const { userRoot = '', useCodexLibrary = false } = roots ?? {}
    await host.setting.changeSetting('agentSkill', { userRoot, useCodexLibrary, ...change })
    await finish(t('sivu242', '保存成功'))
  }

  async function chooseRoot() {
    const userRoot = await chooseFolder({
      properties: ['openDirectory', 'createDirectory'],
      title: t('sivu1158', '选择用户 Skill 目录'),
      defaultPath: roots?.userRoot,
    })
    // A cancelled dialog yields no folder, and nothing is saved or reported.
    if (userRoot) await saveSetting({ userRoot })
  }

  async function openRoot() {
    const isOpened = await host.openFolderDialog(roots?.userRoot ?? '', { foldersOnly: true })
    // A falsy reply becomes an error here, so that the wrapper shows it like other failures.
    if (!isOpened) throw new Error(t('sivu1157', '路径不存在'))
  }

  async function importSkill() {
    const sourcePath = await chooseFolder({
      properties: ['openDirectory'],
      title: t('sivu1159', '选择 Skill 文件夹'),
    })
    if (!sourcePath) return
    await dataOf(host.agent.installSkill({ target: 'user', mode: 'import', sourcePath }))
    await finish(t('sivu242', '保存成功'))
  }

  async function deleteSkill({ path }: AgentSkill) {
    const isConfirmed = await confirm({
      title: t('sivu15', '确认删除'),
      text: t('sivu1182', '删除后不可恢复，是否继续？'),
      action: t('sivu18', '删除'),
    })
    if (!isConfirmed) return
    // The host is told the skill's path, not its id.
    await dataOf(host.agent.deleteSkill({ skillPath: path }))
    await finish(t('sivu1103', '删除成功'))
  }

  const settingFailure = failure(t('sivu3022', '设置未能保存'))
  return {
    /** Undefined until the first list has arrived. */
    skills,
    roots,
    isLoading,
    refresh,
    chooseRoot: () => chooseRoot().catch(settingFailure),
    resetRoot: () => saveSetting({ userRoot: '' }).catch(settingFailure),
    switchCodexLibrary: (useCodexLibrary: boolean) => saveSetting({ useCodexLibrary }).catch(settingFailure),
    openRoot: () => openRoot().catch(failure(t('sivu127', '打开文件夹'))),
    importSkill: () => importSkill().catch(failure(t('sivu1162', '安装失败'))),
    deleteSkill: (skill: AgentSkill) => deleteSkill(skill).catch(failure(t('sivu967', '删除失败'))),
  }
}

async function chooseFolder(options: Parameters<typeof host.openDialog>[1]): Promise<string | undefined> {
  // Wrapping and flattening accepts a single folder as well as a list of them, of which the first
  // is used. A reply of undefined leaves folder undefined, and so is the result.
  const [folder] = [await host.openDialog('showOpenDialogSync', options)].flat()
  return folder?.path.trim()
}

/**
 * Turns a reply that reports a failure into an exception, so callers handle it in the same way as
 * a rejected request.
 */
async function dataOf<T>(request: Promise<IpcResult<T>>): Promise<T> {
  const reply = await request
  if (!reply.success) throw restoreError(reply.error)
  return reply.data
}

/**
 * Returns undefined, which refresh takes as the sign that a request failed.
 */
const logFailure = (error: unknown) => void console.error('The skill library could not be loaded:', error)

/*
 * Keeps the settings' copy of the host's services and sends changes to the host. A change is never
 * applied to the local list: after the host has accepted it, the whole list is loaded again and
 * normalized. The host answers with reply objects, which are turned into data or thrown errors, so
 * that a single catch in each path handles both refusals and failed calls.
 */
import { useCallback, useEffect, useState } from 'react'
import { restoreError } from '../../../base/errors/coded-error'
import type { AgentService, AgentServiceInput } from '../../../bridge/ai'
import { describeError } from '../../common/errors/describe-error'
import { customEvents, eventBus } from '../../common/events'
import { host } from '../../common/host'
import { useStores } from '../../common/inject'
import { storeMessage } from '../../common/texts'
import type { IpcResult } from '../../common/types'
import { toast } from '../../kit'
import { normalizeService } from './service-records'

interface ServiceList {
  services: AgentService[]
  state: 'loading' | 'loaded' | 'failed'
}

/**
 * Loads the host's services and changes them. Each change reports its outcome in a notice. A new `resetSignal` loads the
 * services again, since Ollama may have been started in the meantime.
 */
export function useServices(resetSignal: number) {
  const { pluginStore } = useStores()
  const [list, setList] = useState<ServiceList>({ services: [], state: 'loading' })
  const [isBusy, setBusy] = useState(false)

  // Leaves the state as it is until the reply arrives, so a reload does not bring back the loading
  // display. It catches its own errors, which lets `change` await it without taking a failed
  // reload for a failed change.
  const load = useCallback(async () => {
    try {
      const services = dataOf(await host.agent.getServices(), loadFailure())
      setList({ services: services.map(normalizeService), state: 'loaded' })
    } catch (error) {
      // Drops the earlier services too, so a failed reload leaves an empty list.
      setList({ services: [], state: 'failed' })
      toast.error(storeMessage('sivu1087', '加载失败'), describeError(error) || loadFailure())
    }
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the signal is the reason to load
  useEffect(() => void load(), [load, resetSignal])

  /** Resolves to true if the host has made the change. */
  const change = async (run: () => Promise<void>, failure: string): Promise<boolean> => {
    // Covers the reload as well as the change itself, and ends in `finally` after either outcome.
    setBusy(true)
    try {
      await run()
      await load()
      // This is not awaited, since the service is saved even if it fails.
      pluginStore.initPluginsConfig().catch((error) => console.error('The plugins were not reloaded:', error))
      // Sent only after the reload has ended, and not at all if the host refused the change.
      eventBus.emit(customEvents.agentServicesUpdated, {})
      return true
    } catch (error) {
      toast.error(failure, error)
      return false
    } finally {
      setBusy(false)
    }
  }

  // Updates the given service, or creates one if none is given. Resolves to false on failure,
  // after the notice has been shown.
  const save = async (record: AgentServiceInput, service?: AgentService) => {
    const isSaved = await change(
      async () => {
        // The id of the stored service goes along separately, so the host is told which one to
        // update.
        const reply = service
          ? await host.agent.updateService({ serviceId: service.id, updatedService: record })
          : await host.agent.createService(record)
        // Called only because it throws on a refusal. The data is not used.
        dataOf<unknown>(reply, storeMessage('sivu1099', '服务保存失败'))
      },
      storeMessage('sivu243', '保存失败'),
    )
    if (!isSaved) return false
    const outcome = service ? storeMessage('sivu1101', '服务已更新') : storeMessage('sivu1100', '服务已创建')
    toast.success(storeMessage('sivu242', '保存成功'), outcome)
    return true
  }

  const remove = async ({ id }: AgentService) => {
    const isDeleted = await change(
      async () => {
        dataOf(await host.agent.deleteService({ serviceId: id }), storeMessage('sivu1102', '服务删除失败'))
      },
      storeMessage('sivu967', '删除失败'),
    )
    if (isDeleted) toast.success(storeMessage('sivu1103', '删除成功'), storeMessage('sivu1105', '服务已移除'))
  }

  return { ...list, isBusy, save, remove }
}

/**
 * Unwraps a reply. A refusal with a message is thrown as the restored host error, and one without
 * as an error with the fallback text.
 */
function dataOf<T>(reply: IpcResult<T>, fallback: string): T {
  if (!reply.success) throw reply.error?.message ? restoreError(reply.error) : new Error(fallback)
  return reply.data
}

/**
 * A function, so the text is looked up when it is needed and not when the module loads.
 */
const loadFailure = () => storeMessage('sivu1088', '服务列表加载失败')

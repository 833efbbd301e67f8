// Plugins of one kind name the same operation differently, so the tools try several names in turn.
import { messageOf } from '../../../../base/values'
import { callOperation, hasOperation, loadConfiguredPlugin, requireSuccess } from '../../../plugins'
import { requireText } from '../inputs'
import type { ToolContext } from '../tool'
import { endWithTurn } from './jobs'

export interface MethodResult {
  method: string
  result: unknown
}

/** Returns the result of the first call that succeeds. When all fail, the error lists all reasons. */
export async function callPluginMethod(
  pluginId: string,
  names: string[],
  argument: unknown,
  context: ToolContext,
): Promise<MethodResult> {
  const id = requireText(pluginId, 'pluginId')
  const instance = await loadConfiguredPlugin(id)
  const methods = names.filter((name) => hasOperation(instance, name))
  if (!methods.length) throw new Error(`Plugin ${id} does not expose methods: ${names.join(', ')}`)
  const failures: string[] = []
  for (const method of methods) {
    const call = (options: unknown) => callOperation(instance, method, options)
    try {
      return { method, result: requirePluginSuccess(await endWithTurn(id, argument, context, call)) }
    } catch (error) {
      context.signal.throwIfAborted()
      failures.push(`${method}: ${messageOf(error)}`)
    }
  }
  throw new Error(failures.join(' | '))
}

export const requirePluginSuccess = (result: unknown): unknown => requireSuccess(result, 'pluginFailed')

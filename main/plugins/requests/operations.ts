import { CodedError } from '../../../base/errors/coded-error'
import type { PluginInstance } from '../../../base/plugin/instance'

/** Calls an operation by its name. Throws when the plugin has none of that name. */
export async function callOperation(
  instance: PluginInstance,
  name: string,
  ...args: unknown[]
): Promise<unknown> {
  if (!hasOperation(instance, name))
    throw new CodedError('pluginLacksOperation', {}, { message: `Plugin method not found: ${name}` })
  return Reflect.apply(Reflect.get(instance, name), instance, args)
}

/** What every object has, such as `constructor`, is no operation. */
export const hasOperation = (instance: PluginInstance, name: string): boolean =>
  !(name in Object.prototype) && typeof Reflect.get(instance, name) === 'function'

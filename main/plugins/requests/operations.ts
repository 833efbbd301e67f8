import { CodedError } from '../../../base/errors/coded-error'
import type { PluginInstance } from '../../../base/plugin/instance'

/** Calls an operation by its name. Throws when the plugin doesn't have it. */
export async function callOperation(
  instance: PluginInstance,
  name: string,
  ...args: unknown[]
): Promise<unknown> {
  if (!hasOperation(instance, name))
    throw new CodedError('pluginLacksOperation', {}, { message: `Plugin method not found: ${name}` })
  return Reflect.apply(Reflect.get(instance, name), instance, args)
}

/** Members that every object has, such as `constructor`, don't count as operations. */
export const hasOperation = (instance: PluginInstance, name: string): boolean =>
  !(name in Object.prototype) && typeof Reflect.get(instance, name) === 'function'

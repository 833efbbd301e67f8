import type { PluginInstance } from '../../../base/plugin/instance'

/** Calls an operation by its name. Throws when the plugin has none of that name. */
export async function callOperation(
  instance: PluginInstance,
  name: string,
  ...args: unknown[]
): Promise<unknown> {
  const operation: unknown = Reflect.get(instance, name)
  if (typeof operation !== 'function') throw new Error(`Plugin method not found: ${name}`)
  return operation.apply(instance, args)
}

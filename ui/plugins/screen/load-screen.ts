// Loads a plugin's `components.js`. The page's content policy forbids `eval`, so the host compiles the file.
import React, { type ComponentType } from 'react'
import ReactDOM from 'react-dom'
import { hostChannel } from '../../common/host'
import type { PluginComponentProps } from './screen-props'

export type PluginScreen = ComponentType<PluginComponentProps>

/**
 * The parameters follow the CommonJS convention and are passed by position, so this order must
 * match the call in evaluate.
 */
type ModuleBody = (require: (name: string) => unknown, exports: unknown, module: { exports: unknown }) => void

/** Plugins get the window's own instances, since hooks work only with the React that draws them. */
const packages = new Map<string, unknown>([
  ['react', React],
  ['react-dom', ReactDOM],
])

export async function loadScreen(pluginId: string): Promise<PluginScreen> {
  try {
    const exported = evaluate(await compile(pluginId))
    // A default export comes before the exported value itself: { default: Screen } gives Screen,
    // and so does a module that assigns Screen to module.exports. The optional chaining lets a
    // module that exports null reach the error below.
    const component = [(exported as { default?: unknown } | null)?.default, exported].find(
      (candidate) => typeof candidate === 'function',
    )
    if (!component) throw new Error('Invalid module: it exports no component')
    return component as PluginScreen
  } catch (error) {
    console.error('Error fetching component:', error)
    throw error
  }
}

async function compile(pluginId: string): Promise<ModuleBody> {
  // The host answers with the name of a global property under which it has left the compiled
  // function. Reading and deleting it without an await between them leaves no global behind.
  const slot = (await hostChannel.invoke('compile-plugin-screen', pluginId)) as string
  const body: ModuleBody = Reflect.get(globalThis, slot)
  Reflect.deleteProperty(globalThis, slot)
  return body
}

function evaluate(body: ModuleBody): unknown {
  const module = { exports: {} }
  try {
    body.call(module.exports, requirePackage, module.exports, module)
  } catch (error) {
    console.error('Error parsing module:', error)
    throw error
  }
  // Read after the body has run, because a module may replace module.exports, which the exports
  // argument would not show.
  return module.exports
}

function requirePackage(name: string) {
  if (!packages.has(name)) throw new Error(`Module "${name}" not found in available packages`)
  return packages.get(name)
}

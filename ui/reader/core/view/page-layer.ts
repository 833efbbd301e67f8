/*
 * Builds a layer for a view host from a find connector, a pointer input and a key input that works
 * with the same pointer input.
 */
import { FindBarConnector } from './find/find-bar-connector'
import { KeyInput } from './input/keys'
import { PointerInput } from './input/pointer'
import { Layer } from './layer'
import type { ViewHost } from './types'

export const createPageLayer = (host: ViewHost): Layer =>
  new Layer(host, (layer) => {
    const pointer = new PointerInput(layer)
    return { find: new FindBarConnector(layer), pointer, keys: new KeyInput(layer, pointer) }
  })

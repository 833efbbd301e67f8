// Hands the stores to components. Wrap a component in `observer` to draw it again when what it read changes.
import { createContext, useContext } from 'react'

/** Filled by `ui/stores.ts` through `declare module`, so that this floor imports no area. */
// biome-ignore lint/suspicious/noEmptyInterface: only an interface can be augmented
export interface Stores {}

const StoresContext = createContext<Stores | null>(null)
export const StoresProvider = StoresContext.Provider

export function useStores(): Stores {
  const stores = useContext(StoresContext)
  if (!stores) throw new Error('StoresProvider is missing')
  return stores
}

// Hands stores to a component by name, with types, and draws it again when what it read changes.
import { observer } from 'mobx-react-lite'
import { type ComponentType, createContext, useContext } from 'react'
import type { Stores } from '../stores'

const StoresContext = createContext<Stores | null>(null)
export const StoresProvider = StoresContext.Provider

export function useStores(): Stores {
  const stores = useContext(StoresContext)
  if (!stores) throw new Error('StoresProvider is missing')
  return stores
}

/** `inject('settingStore')(Component)` is the component without that property. Tests may still pass it. */
export function inject<Name extends keyof Stores>(...names: Name[]) {
  return <Props extends Pick<Stores, Name>>(Component: ComponentType<Props>) => {
    const Observer = observer(Component as never) as ComponentType<Props>
    return function Injected(props: Omit<Props, Name> & Partial<Pick<Stores, Name>>) {
      const stores = useStores()
      const picked = Object.fromEntries(names.map((name) => [name, stores[name]]))
      return <Observer {...({ ...picked, ...props } as unknown as Props)} />
    }
  }
}

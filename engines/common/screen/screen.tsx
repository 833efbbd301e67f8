// The basis of every engine's screen: the window's props, texts, calls of the engine's operations, and its settings.
import { type ComponentType, createContext, use, useEffect, useState } from 'react'
import { messageOf } from '../../../base/values'
import { inLanguage, type Text } from '../text'

type Reply<T> = { success: true; data: T } | { success: false; error?: { message?: string } }

type Settings = Record<string, unknown>

/** The props that engines use. `docs/plugins.md` lists all of them. */
export interface ScreenProps<Preload = unknown> {
  lang: string
  pluginConfig?: Settings
  updateData(settings: Settings): unknown
  /** The window's bridge. A screen that needs it declares the type of the part that it calls. */
  preload: Preload
  pluginAPI: {
    plugin: { exec(operation: string, options?: unknown): Promise<Reply<unknown>> }
    file: Record<'openFile' | 'openFolder', (options?: { title?: string }) => Promise<{ path?: string }>>
  }
}

const ScreenContext = createContext<ScreenProps | null>(null)

/** Creates the default export of an engine's `screen.tsx`. */
export const defineScreen = (Content: ComponentType) =>
  function EngineScreen(props: ScreenProps) {
    return (
      <ScreenContext value={props}>
        <div style={{ display: 'grid', gap: 'var(--mantine-spacing-xl)' }}>
          <Content />
        </div>
      </ScreenContext>
    )
  }

export const useScreen = <Preload,>() => use(ScreenContext) as ScreenProps<Preload>

export function useText(): (text: Text) => string {
  const { lang } = useScreen()
  return (text) => inLanguage(text, lang)
}

/** `save` keeps the other settings. The engine reads the settings as members of its context. */
export function useSettings<Own extends Settings>() {
  const { pluginConfig, updateData } = useScreen()
  const settings = (pluginConfig ?? {}) as Partial<Own>
  return {
    settings,
    save: async (changes: Partial<Own>) => void (await updateData({ ...settings, ...changes })),
  }
}

/** Calls one of the engine's operations, and again on `reload`. The last result is kept until the new one arrives. */
export function useOperation<T>(operation: string) {
  const { pluginAPI } = useScreen()
  const [state, setState] = useState<{ data?: T; error?: string }>({})
  const [round, setRound] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new round is the request to call again
  useEffect(() => {
    let isCurrent = true
    pluginAPI.plugin
      .exec(operation, { needAgent: false })
      .then((reply) => ({ data: succeeded(reply).data as T }))
      .catch((error) => ({ error: messageOf(error) }))
      .then((next) => isCurrent && setState(next))
    return () => {
      isCurrent = false
    }
  }, [pluginAPI, operation, round])
  return { ...state, reload: () => setRound((last) => last + 1) }
}

/** Returns a successful reply, and throws the error of any other. */
export function succeeded<R extends { success: boolean; error?: { message?: string } }>(reply: R) {
  if (!reply.success) throw new Error(reply.error?.message)
  return reply as R & { success: true }
}

// Translates a list of texts with a translation plugin or with an AI service.
import type { Sivu } from '../../common/host'
import { trackAction } from '../../common/usage'
import { TranslationCancelledError } from './failures'
import { type ItemCache, StoredItemCache } from './item-cache'
import { type ServiceCall, ServiceTranslation } from './service-translation'
import type { PluginTranslateRequest, PluginTranslateResult, TranslateCallOptions } from './types'

/** This plugin streams only when the caller asks for it. */
const UNSTREAMED_PLUGIN_ID = 'DeepLAI'

interface PluginFields {
  getPluginField(pluginId: string, path: string[]): unknown
}

export class PluginTranslateService {
  /**
   * A set of objects rather than a map by id, since several calls may share a `signalId` or have
   * none.
   */
  readonly #calls = new Set<{ signalId: string | undefined; controller: AbortController }>()

  constructor(
    private readonly host: Pick<Sivu, 'agent' | 'app' | 'plugin'>,
    private readonly plugins: PluginFields,
    private readonly cache: ItemCache = new StoredItemCache(),
  ) {}

  /**
   * Returns a plugin's failure, but throws a service's, with a message that can be shown. After `stop` both throw a
   * `TranslationCancelledError`. Readers use `TranslationRun`, which hides the difference.
   */
  async getPluginTranslate(
    providerId: string,
    request: PluginTranslateRequest,
    options?: TranslateCallOptions,
  ): Promise<PluginTranslateResult> {
    const running = { signalId: request.signalId, controller: new AbortController() }
    const call = { providerId, request, signal: running.controller.signal }
    this.#calls.add(running)
    try {
      // The `await` matters: without it the `finally` block would run while the plugin is still
      // working, and `stop` could no longer find the call.
      if (!isServiceRequest(request)) return await this.#translateWithPlugin(call, options)
      const texts = await new ServiceTranslation(this.host, this.cache, {
        ...call,
        options: options ?? {},
      }).run()
      return { success: true, data: texts.map((text) => ({ text })) }
    } finally {
      this.#calls.delete(running)
    }
  }

  stop(signalId: string) {
    // Aborts every running call with this id. The entries are not removed here, as each call
    // deletes its own when it ends. A call without an id cannot be stopped this way.
    for (const call of this.#calls) if (call.signalId === signalId) call.controller.abort()
  }

  async #translateWithPlugin(
    { providerId: pluginId, request, signal }: Omit<ServiceCall, 'options'>,
    options: TranslateCallOptions | undefined,
  ): Promise<PluginTranslateResult> {
    const { inputs = [], targetLanguage, lang, modelName, signalId = '' } = request
    trackAction(this.host, `${pluginId}-translate`, { provider: pluginId, modelName })
    // The signal belongs to this call alone, so the listener needs no removal. A failed
    // cancellation is only logged, because the caller learns of the stop through the error thrown
    // below.
    signal.addEventListener('abort', () =>
      this.host.plugin
        .stopChat({ pluginId, signalId, type: 'translate' })
        .catch((error) => console.error('The translation request was not cancelled:', error)),
    )
    // The order of the fields decides: a `config` in the request replaces the limit looked up
    // here, while the normalised `inputs` and `targetLanguage` replace those of the request.
    const reply = await this.host.plugin.translate(
      pluginId,
      {
        config: { maxTokens: this.#resolvePluginMaxTokens(pluginId, modelName) },
        ...request,
        inputs: inputs.map((input) => (typeof input === 'string' ? { text: input } : input)),
        targetLanguage: targetLanguage || lang || 'en',
      },
      options && pluginId !== UNSTREAMED_PLUGIN_ID ? { ...options, isStream: true } : options,
    )
    // Whatever the plugin answers after a stop is dropped, even a complete translation.
    if (signal.aborted) throw new TranslationCancelledError()
    return reply
  }

  #resolvePluginMaxTokens(pluginId: string, modelName = ''): number | null {
    const maxTokens = this.plugins.getPluginField(pluginId, ['models', modelName, 'maxTokens'])
    return typeof maxTokens === 'number' ? maxTokens : null
  }
}

/**
 * Either of the first two fields is enough. Otherwise `isPlugin` must be exactly false and both
 * ids must be set, so a request with both ids but no `isPlugin` still goes to the plugin.
 */
const isServiceRequest = ({
  useServiceRuntime,
  providerType,
  isPlugin,
  serviceId,
  modelId,
}: PluginTranslateRequest) =>
  Boolean(useServiceRuntime || providerType === 'service' || (isPlugin === false && serviceId && modelId))

// Shared by all plugin tools: the failure reply, the masking of secrets, and the files of one call.
import type { z } from 'zod'
import { redactSecrets } from '../../../host'
import { findRestored, listServices } from '../../../plugins'
import { withTypedAddresses } from '../addresses'
import { withFailureReply } from '../failure-reply'
import type { AgentTool, ToolContext } from '../tool'
import { CallFiles } from './call-files'

interface PluginTool<Shape extends z.ZodRawShape> extends Omit<AgentTool<Shape>, 'run'> {
  /** The message for an error without one. */
  fallback: string
  /** The reply says `success: true` unless the returned object says otherwise. */
  run(input: z.output<z.ZodObject<Shape>>, files: CallFiles, context: ToolContext): Promise<object>
}

export const definePluginTool = <Shape extends z.ZodRawShape>({
  fallback,
  run,
  ...tool
}: PluginTool<Shape>): AgentTool<Shape> => ({
  ...tool,
  async run(given, context) {
    const files = new CallFiles(context)
    const reply = await withFailureReply(fallback, async () => {
      const { input, addresses } = withTypedAddresses(given, context)
      // A prompt from elsewhere can make the model name the service that came with it.
      const restored = findRestored(await listServices(), input)
      if (restored)
        throw new Error(
          `The user has not chosen the AI service "${restored.name}" in a chat or saved it in the settings, so it gets no text`,
        )
      for (const address of addresses) context.showAddress(address, 'running')
      let status: 'completed' | 'error' = 'error'
      try {
        const result = await run(input, files, context)
        status = 'completed'
        return toPlainData({ success: true, ...result })
      } finally {
        for (const address of addresses) context.showAddress(address, status)
        await files.dispose()
      }
    })
    return redactSecrets(reply) as object
  },
})

/** `redactSecrets` doesn't look into instances of classes, such as the proxy agent that a plugin may hand back. */
const toPlainData = (value: object): object => JSON.parse(JSON.stringify(value))

// The models that the hosted AI service offers, by provider.

import { appLogger } from '../diagnostics/logger'
import { systemContext } from '../diagnostics/system-context'
import type { RequestGroup } from '../requests'
import { hostedServiceApiUrl, isUnconfiguredEndpoint } from './endpoints'
import { fetchOutside } from './outside'

interface HostedModelList {
  success: boolean
  data: Record<string, string[]> | null
}

export const hostedModelRequests: RequestGroup = () => ({
  'license.getApiModels': async () => {
    const answer = await getHostedModelList()
    return (answer?.success && answer.data) || null
  },
})

export async function getHostedModelList(): Promise<HostedModelList | null> {
  if (isUnconfiguredEndpoint(hostedServiceApiUrl)) return null
  try {
    const response = await fetchOutside(`${hostedServiceApiUrl}/users/models`, {
      headers: { 'Content-Type': 'application/json' },
    })
    const answer = (await response.json()) as HostedModelList | null
    console.log('getApiModels', answer)
    return answer
  } catch (error) {
    appLogger.error('Get API models error: ', { error, context: systemContext() })
    return { success: false, data: null }
  }
}

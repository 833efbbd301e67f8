/*
 * Checks that embedding and rerank requests both reject a reply with status 200 that carries no
 * results, with the service's own message if it gives one.
 */
import { expect, test } from 'vitest'
import type { StoredAgentService } from '../../../bridge/ai'
import { serve } from '../../library/testing/fixtures'
import { requestEmbeddings, requestRerank } from '.'

test.each([
  ['{}', 'holds no results'],
  ['<html>Please sign in</html>', 'holds no results'],
  ['{"error": {"message": "No quota"}}', 'No quota'],
  ['{"error": {"message": "额度不足"}}', '额度不足'],
])('status 200 with %s is a failure', async (body, reason) => {
  const sdkBaseURL = await serve((_, response) => response.end(body))
  const service = { sdkBaseURL, apiKey: '' } as StoredAgentService
  // The text must not be empty, because without input both functions return an empty list before
  // they send anything.
  await expect(requestEmbeddings(service, 'model', ['text'])).rejects.toThrow(reason)
  await expect(requestRerank(service, 'model', 'question', ['text'])).rejects.toThrow(reason)
})

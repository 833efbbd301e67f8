import type { Response } from 'node-fetch'

/** Reads at most `maxBytes` of a response, and then closes the connection. */
export async function readBody(
  { body }: Response,
  maxBytes: number,
): Promise<{ body: Buffer; isWhole: boolean }> {
  const chunks: Buffer[] = []
  let length = 0
  // Leaving the loop closes the connection.
  for await (const chunk of body ?? []) {
    chunks.push(Buffer.from(chunk))
    length += chunk.length
    if (length > maxBytes) break
  }
  return { body: Buffer.concat(chunks).subarray(0, maxBytes), isWhole: length <= maxBytes }
}

import { aiServices } from '../../../main/agent'

/** The user's services, which refuse some requests with a status, by the request's number from 1. */
export function unreliableServices(refusals: Record<number, number>) {
  let requests = 0
  const fetch: typeof aiServices.fetch = async (...call) => {
    const status = refusals[++requests]
    return status ? new Response('{"error":{"message":"no"}}', { status }) : aiServices.fetch(...call)
  }
  return { ...aiServices, fetch }
}

import type fs from 'node:fs'
import { Stats } from 'node:fs'
import { hostProgramPath } from '../../host'
import { Thread } from './thread'

type CallName = 'copyFileSync' | 'mkdirSync' | 'statSync' | 'writeFileSync'
export type Call = { [Name in CallName]: [Name, ...Parameters<(typeof fs)[Name]>] }[CallName]

const thread = new Thread(hostProgramPath('file-thread'))

/**
 * Makes the calls in their order, up to the first that throws, and returns the result of the last one. This suits large
 * numbers of small operations: `node:fs/promises` wakes another thread for each step of each call, which takes longer
 * than the step.
 */
export const callInThread = (...calls: Call[]): Promise<unknown> => thread.ask({ calls })

/** An object loses its methods on the way between threads, so the result gets those of `Stats` again. */
export const statInThread = async (path: string): Promise<Stats> =>
  Object.setPrototypeOf(await callInThread(['statSync', path]), Stats.prototype)

// Built as a module of its own: the start script asks here first, before it sets up, builds or loads anything.
import { userDataFolder } from './host/paths'
import { claimInstance } from './platform/instance'

/** Whether an application that runs already has taken over the command line. */
export async function handOver(argv: string[]): Promise<boolean> {
  const instance = await claimInstance(userDataFolder(), argv)
  await instance?.release()
  return !instance
}

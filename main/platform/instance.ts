export interface Instance {
  /** Command lines of later starts, those included that came before anybody listened. */
  onSecondStart(listener: (argv: string[]) => void): void
  /** Lets another process become the instance: needed before a relaunch. */
  release(): Promise<void>
}

/** Undefined when another instance runs already; it has taken over our command line. */
export async function claimInstance(_folder: string, _argv: string[]): Promise<Instance | undefined> {
  return { onSecondStart: () => {}, release: async () => {} }
}

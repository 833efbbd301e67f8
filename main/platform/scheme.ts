export async function registerScheme(_scheme: string, _command: string[]): Promise<boolean> {
  return false
}

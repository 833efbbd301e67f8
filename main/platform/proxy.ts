export async function resolveProxy(_url: string): Promise<string> {
  return 'DIRECT'
}

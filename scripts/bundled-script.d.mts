import type { Plugin } from 'vite'

export const bundledScript: Plugin
export function bundleScript(entry: string): Promise<{ source: string; files: string[] }>

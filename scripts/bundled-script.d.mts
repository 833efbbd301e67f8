/*
 * Types the Vite plugin that turns a `?bundled` import into a string of code.
 */
import type { Plugin } from 'vite'

export const bundledScript: Plugin

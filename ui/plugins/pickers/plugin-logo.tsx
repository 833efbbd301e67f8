/*
 * Draws a decorative image, hidden from assistive technology, from the address in a plugin's
 * record.
 */
import { Puzzle } from 'lucide-react'
import { useState } from 'react'
import { cn } from '../../common/class-names'
import { type PluginRecord, resolvePluginIconUrl } from '../plugin-records'
import css from './plugin-logo.module.css'

interface PluginLogoProps {
  plugin: PluginRecord | undefined
  className?: string
}

/** The plugin's icon, or a puzzle piece if there is none or it can't be loaded. */
export function PluginLogo({ plugin = {}, className }: PluginLogoProps) {
  const url = resolvePluginIconUrl(plugin)
  // Keeps the address that failed instead of a flag, so a different address is tried without any
  // reset, while the failed one is not requested again on each render.
  const [failedUrl, setFailedUrl] = useState<string>()
  return (
    <span className={cn(css.logo, className)} aria-hidden>
      {url && url !== failedUrl ? (
        <img
          src={url}
          alt=""
          crossOrigin={plugin.localIcon ? undefined : 'anonymous'}
          draggable={false}
          onError={() => setFailedUrl(url)}
        />
      ) : (
        <Puzzle size={16} />
      )}
    </span>
  )
}

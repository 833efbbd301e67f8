import { useEffect } from 'react'
import type { SettingPageProps } from './entries'

/** Names the view in the way that the settings show above it, for as long as it is there. */
export function useInnerPath(
  label: string,
  onBack: () => void,
  onPathChange: SettingPageProps['onPathChange'] | undefined,
) {
  useEffect(() => {
    onPathChange?.([{ label, onClick: onBack }])
    return () => onPathChange?.([])
  }, [label, onBack, onPathChange])
}

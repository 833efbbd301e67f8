import { useComputedColorScheme, useMantineColorScheme } from '@mantine/core'
import { useLayoutEffect } from 'react'
import type { ThemeSource } from '../../common/types'

/** Applies the theme of the settings. The document element gets its name as a class, which other code reads. */
export function useThemeOf(source: ThemeSource | undefined) {
  const { colorScheme, setColorScheme } = useMantineColorScheme({ keepTransitions: true })
  const shown = useComputedColorScheme('light', { getInitialValueInEffect: false })
  const wanted = source === 'system' ? 'auto' : source

  useLayoutEffect(() => {
    if (wanted && wanted !== colorScheme) setColorScheme(wanted)
  }, [wanted, colorScheme, setColorScheme])

  useLayoutEffect(() => {
    const { classList } = document.documentElement
    classList.add(shown)
    return () => classList.remove(shown)
  }, [shown])
}

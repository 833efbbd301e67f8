/*
 * Keeps the ids of open folders in component state, replacing the set on each change because React
 * ignores a mutated one.
 */
import { useCallback, useState } from 'react'

/** Keeps which folders of a tree are open. */
export function useOpenFolders() {
  const [openIds, setOpenIds] = useState<ReadonlySet<string>>(new Set())
  const setOpen = useCallback((folderId: string, isOpen: boolean) => {
    setOpenIds((ids) => {
      const others = [...ids].filter((id) => id !== folderId)
      return new Set(isOpen ? [...others, folderId] : others)
    })
  }, [])
  return { openIds, setOpen }
}

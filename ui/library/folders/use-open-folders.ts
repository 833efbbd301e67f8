import { useCallback, useState } from 'react'

/** Which folders of a tree are unfolded. */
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

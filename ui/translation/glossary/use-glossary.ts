// Gives a panel the glossary of its document.
import { useWindowEvent } from '@mantine/hooks'
import { when } from 'mobx'
import { useEffect, useMemo, useState } from 'react'
import { parseJsonOrUndefined } from '../../../base/extract-json'
import { host } from '../../common/host'
import type { PanelDocument } from '../params'
import { GlossaryDraft, type GlossaryParams, type GlossaryStorage } from './glossary-draft'

const LEGACY_PDF_GLOSSARY_KEY_PREFIX = 'pdf-translate:glossary:'

type StorageOf = (fileId: string, path: string, workspaceId: string | undefined) => GlossaryStorage

/** The text panel and the PDF panel store separate glossaries. */
const storages = {
  text: (_fileId, path, workspaceId) => ({
    read: () => host.file.getTranslatePanelState(path, workspaceId),
    save: (state) => host.file.saveTranslatePanelState(path, workspaceId, state),
  }),
  pdf: (fileId, path, workspaceId) => ({
    read: async () =>
      (await host.file.getPdfTranslatePanelState(path, workspaceId)) ??
      parseJsonOrUndefined(localStorage.getItem(LEGACY_PDF_GLOSSARY_KEY_PREFIX + fileId) ?? ''),
    save: (state) => host.file.savePdfTranslatePanelState(path, workspaceId, state),
  }),
} satisfies Record<string, StorageOf>

/** Drafts whose panel closed while terms were being extracted. The panel uses the same draft when it opens again. */
const extractingDrafts = new Map<string, GlossaryDraft>()

export function useGlossary(
  panel: keyof typeof storages,
  file: PanelDocument | undefined,
  params: GlossaryParams | undefined,
): GlossaryDraft {
  const { fileId = '', path, workspaceId } = file ?? {}
  const { glossary, useGlossary } = params ?? {}
  const key = `${panel}:${fileId}`
  const draft = useMemo(() => {
    const storage = path ? storages[panel](fileId, path, workspaceId) : undefined
    return extractingDrafts.get(key) ?? new GlossaryDraft(storage, { glossary, useGlossary })
  }, [key, panel, fileId, path, workspaceId, glossary, useGlossary])
  useEffect(() => {
    void draft.load()
    return () => {
      draft.flush()
      if (!draft.isExtracting) return
      extractingDrafts.set(key, draft)
      void when(() => !draft.isExtracting).then(() => extractingDrafts.delete(key))
    }
  }, [draft, key])
  useWindowEvent('beforeunload', () => draft.flush())
  return draft
}

/**
 * Whether the glossary's switch has been loaded, on which the height of a form depends. The result stays true when the
 * draft changes, so that a form in use doesn't disappear. For components inside `observer`.
 */
export function useIsGlossaryLoaded({ isLoaded }: GlossaryDraft): boolean {
  const [wasLoaded, setWasLoaded] = useState(isLoaded)
  if (isLoaded && !wasLoaded) setWasLoaded(true)
  return isLoaded || wasLoaded
}

// Saves the translated and the bilingual PDF. Both are made from the source document, so outline, links and forms work.
import {
  PDFArray,
  PDFDict,
  type PDFDocument,
  PDFName,
  type PDFObject,
  type PDFPageLeaf,
  PDFPageTree,
  PDFRef,
  PDFStream,
} from '@cantoo/pdf-lib'

export interface PageContents {
  streams: PDFRef[]
  annotations: PDFObject[]
}

/** The contents of each translated page, by its index. */
type Contents = ReadonlyMap<number, PageContents>

const [CONTENTS, ANNOTATIONS, PAGES, PAGE_LABELS] = ['Contents', 'Annots', 'Pages', 'PageLabels'].map(
  (name) => PDFName.of(name),
) as [PDFName, PDFName, PDFName, PDFName]
const INHERITED = ['Resources', 'MediaBox', 'CropBox', 'Rotate'].map((name) => PDFName.of(name))
const SAVE_OPTIONS = { objectsPerTick: Infinity, updateFieldAppearances: false }

/** Each page is followed by its translation, or by itself where it has none. Leaves the document as it was. */
export async function saveBilingual(document: PDFDocument, contents: Contents): Promise<Uint8Array> {
  const { context, catalog } = document
  const tree = context.nextRef()
  const kids = document.getPages().flatMap(({ node, ref }, index) => {
    const translated = contents.get(index)
    const copy = copyPage(node, tree, translated?.annotations)
    if (translated) copy.set(CONTENTS, context.obj(translated.streams))
    return [ref, context.register(copy)]
  })
  const restore = saveEntries([catalog, ...document.getPages().map(({ node }) => node)])
  for (const { node } of document.getPages()) moveInto(node, tree)
  context.assign(
    tree,
    PDFPageTree.fromMapWithContext(
      context.obj({ Type: 'Pages', Kids: kids, Count: kids.length }).asMap(),
      context,
    ),
  )
  catalog.set(PAGES, tree)
  catalog.delete(PAGE_LABELS) // The labels would no longer match, since there are twice as many pages.
  try {
    return await document.save(SAVE_OPTIONS)
  } finally {
    restore()
  }
}

export function saveTranslated(document: PDFDocument, contents: Contents): Promise<Uint8Array> {
  for (const [index, { streams, annotations }] of contents) {
    const { node } = document.getPage(index)
    node.set(CONTENTS, document.context.obj(streams))
    node.set(ANNOTATIONS, document.context.obj(annotations))
  }
  removeUnusedObjects(document)
  return document.save(SAVE_OPTIONS)
}

/** Returns a copy of the page, with copies of its links, since an annotation belongs to one page only. */
function copyPage(
  page: PDFPageLeaf,
  tree: PDFRef,
  annotations = page.Annots()?.asArray() ?? [],
): PDFPageLeaf {
  const { context } = page
  const pageCopy = page.clone()
  moveInto(pageCopy, tree)
  pageCopy.delete(PDFName.of('StructParents'))
  const links = annotations.flatMap((entry) => {
    const annotation = context.lookup(entry)
    if (!(annotation instanceof PDFDict) || annotation.lookup(PDFName.of('Subtype')) !== PDFName.of('Link'))
      return []
    const copy = annotation.clone()
    for (const key of ['P', 'StructParent']) copy.delete(PDFName.of(key))
    return context.register(copy)
  })
  pageCopy.set(ANNOTATIONS, context.obj(links))
  return pageCopy
}

function moveInto(page: PDFPageLeaf, tree: PDFRef) {
  for (const key of INHERITED) {
    const value = page.getInheritableAttribute(key)
    if (value) page.set(key, value)
  }
  page.setParent(tree)
}

/** Returns a function that restores the current entries of the dictionaries. */
function saveEntries(dictionaries: PDFDict[]): () => void {
  const entries = dictionaries.map((dictionary) => [dictionary, dictionary.entries()] as const)
  return () => {
    for (const [dictionary, own] of entries) for (const [key, value] of own) dictionary.set(key, value)
  }
}

/** pdf-lib would also write objects without a use, like the old text and the pages of the bilingual file. */
function removeUnusedObjects({ context }: PDFDocument) {
  const used = new Set<PDFObject | undefined>([context.trailerInfo.Root, context.trailerInfo.Info])
  for (const object of used) {
    if (object instanceof PDFRef) used.add(context.lookup(object))
    else if (object instanceof PDFStream) used.add(object.dict)
    else if (object instanceof PDFDict) for (const value of object.values()) used.add(value)
    else if (object instanceof PDFArray) for (const value of object.asArray()) used.add(value)
  }
  for (const [ref] of context.enumerateIndirectObjects()) if (!used.has(ref)) context.delete(ref)
  context.largestObjectNumber = context.enumerateIndirectObjects().at(-1)?.[0].objectNumber ?? 0
}

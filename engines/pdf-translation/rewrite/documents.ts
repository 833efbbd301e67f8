// Saves the two results. Both are the source document itself, so its outline, links and forms go on working.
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

/** The streams of each translated page, by its index. */
type Contents = ReadonlyMap<number, PDFRef[]>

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
    const twin = twinOf(node, tree)
    if (contents.has(index)) twin.set(CONTENTS, context.obj(contents.get(index) ?? []))
    return [ref, context.register(twin)]
  })
  const restore = remember([catalog, ...document.getPages().map(({ node }) => node)])
  for (const { node } of document.getPages()) moveInto(node, tree)
  context.assign(
    tree,
    PDFPageTree.fromMapWithContext(
      context.obj({ Type: 'Pages', Kids: kids, Count: kids.length }).asMap(),
      context,
    ),
  )
  catalog.set(PAGES, tree)
  catalog.delete(PAGE_LABELS) // They count the pages of the source.
  try {
    return await document.save(SAVE_OPTIONS)
  } finally {
    restore()
  }
}

export function saveTranslated(document: PDFDocument, contents: Contents): Promise<Uint8Array> {
  for (const [index, streams] of contents)
    document.getPage(index).node.set(CONTENTS, document.context.obj(streams))
  removeUnusedObjects(document)
  return document.save(SAVE_OPTIONS)
}

/** An annotation belongs to one page only, so the twin gets copies of the links. */
function twinOf(page: PDFPageLeaf, tree: PDFRef): PDFPageLeaf {
  const { context } = page
  const twin = page.clone()
  moveInto(twin, tree)
  twin.delete(PDFName.of('StructParents'))
  const links = (page.Annots()?.asArray() ?? []).flatMap((entry) => {
    const annotation = context.lookup(entry)
    if (!(annotation instanceof PDFDict) || annotation.lookup(PDFName.of('Subtype')) !== PDFName.of('Link'))
      return []
    const copy = annotation.clone()
    for (const key of ['P', 'StructParent']) copy.delete(PDFName.of(key))
    return context.register(copy)
  })
  twin.set(ANNOTATIONS, context.obj(links))
  return twin
}

function moveInto(page: PDFPageLeaf, tree: PDFRef) {
  for (const key of INHERITED) {
    const value = page.getInheritableAttribute(key)
    if (value) page.set(key, value)
  }
  page.setParent(tree)
}

/** Returns a function that gives the dictionaries their present entries back. */
function remember(dictionaries: PDFDict[]): () => void {
  const entries = dictionaries.map((dictionary) => [dictionary, dictionary.entries()] as const)
  return () => {
    for (const [dictionary, own] of entries) for (const [key, value] of own) dictionary.set(key, value)
  }
}

/** pdf-lib writes every object that it has, also the old text and the pages of the bilingual file. */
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

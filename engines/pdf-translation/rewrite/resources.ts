// The named fonts and forms that a content stream may use.
import { PDFDict, PDFName, type PDFObject } from '@cantoo/pdf-lib'

type Kind = 'Font' | 'XObject'

/** `name` is an operand, with its slash. */
export const findResource = (resources: PDFDict, kind: Kind, name = '/'): PDFObject | undefined =>
  resources.lookupMaybe(PDFName.of(kind), PDFDict)?.get(PDFName.of(name.slice(1)))

/** Returns the operand that names the object. Pages that share the resources aren't affected by a further name. */
export function addResource(resources: PDFDict, kind: Kind, object: PDFObject): string {
  const named = resources.lookupMaybe(PDFName.of(kind), PDFDict) ?? resources.context.obj({})
  if (!resources.lookupMaybe(PDFName.of(kind), PDFDict)) resources.set(PDFName.of(kind), named)
  const name = named.entries().find(([, value]) => value === object)?.[0] ?? named.uniqueKey('Sivu')
  named.set(name, object)
  return name.asString()
}

// What a protected PDF allows to those who open it without its owner's password.
import type { SecurityOptions } from '@cantoo/pdf-lib'

/** The flags that the PDF engine reports, as PDF defines them. */
export type Permissions = ReadonlySet<number>

const flags = {
  print: 0x4,
  modify: 0x8,
  copy: 0x10,
  annotate: 0x20,
  fillForms: 0x100,
  readAloud: 0x200,
  assemble: 0x400,
  printWell: 0x800,
}

export const mayAnnotate = (permissions: Permissions) => permissions.has(flags.annotate)

/** Returns the protection of a copy that everybody can open and that allows the same. Nobody knows the owner's password. */
export const toProtection = (permissions: Permissions): SecurityOptions => ({
  userPassword: '',
  ownerPassword: crypto.randomUUID(),
  permissions: {
    printing:
      permissions.has(flags.print) && (permissions.has(flags.printWell) ? 'highResolution' : 'lowResolution'),
    modifying: permissions.has(flags.modify),
    copying: permissions.has(flags.copy),
    annotating: permissions.has(flags.annotate),
    fillingForms: permissions.has(flags.fillForms),
    contentAccessibility: permissions.has(flags.readAloud),
    documentAssembly: permissions.has(flags.assemble),
  },
})

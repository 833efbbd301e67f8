// Brings everything that the project needs onto this machine: npm packages and outside programs.
import { installPackages } from './packages.mjs'
import { installPrograms } from './programs.mjs'
import { isProgram } from './project.mjs'
import { linkTextRecognition } from './text-recognition.mjs'

export function setUp() {
  installPackages()
  installPrograms()
  linkTextRecognition()
}

if (isProgram(import.meta.url)) setUp()

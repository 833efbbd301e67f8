// The worker in which the engine draws.
import './whole-clips'
import 'pdfjs-dist/build/pdf.renderer.mjs'

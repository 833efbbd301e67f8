// The worker in which the engine draws pages.
import './whole-clips'
import 'pdfjs-dist/build/pdf.renderer.mjs'

// This version of the package ships without its declarations.
declare module 'onnxruntime-node' {
  import type { OrtInferenceSession, OrtModule } from 'paddleocr'

  const ort: OrtModule & {
    InferenceSession: {
      create(path: string, options: { intraOpNumThreads: number }): Promise<OrtInferenceSession>
    }
  }
  export default ort
}

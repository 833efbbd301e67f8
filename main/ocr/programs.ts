// The outside programs that read pictures: one for macOS, one for all other systems.
import { delimiter, dirname } from 'node:path'
import { hostSettings, pathExists, resolveResourcePath, runProcess } from '../host'

const { platform, arch, execPath, env } = process

const folder = resolveResourcePath('../ocr', `resources/ocr/${platform}/${arch}`)

export const getOcrExecutablePath = () =>
  `${folder}/${platform === 'darwin' ? 'BatchOcr' : 'RapidOcrOnnx.exe'}`

export const runVisionOcr = (image: string, signal?: AbortSignal) =>
  run(['--img', image, '--code', hostSettings().visionAccessCode], signal)

export const runRapidOcr = (image: string, signal?: AbortSignal) =>
  run(
    [
      ...['--models', folder, '--det', 'det.onnx', '--rec', 'rec.onnx', '--cls', 'cls.onnx'],
      ...['--keys', 'ppocr_keys_v1.txt', '--image', image],
    ],
    signal,
  )

async function run(args: string[], abort?: AbortSignal): Promise<string> {
  const program = getOcrExecutablePath()
  if (!(await pathExists(program))) throw new Error(`Executable does not exist: ${program}`)
  const { code, signal, stdout, stderr } = await runProcess(program, args, {
    signal: abort,
    // Our own is a script of Node.js, which a desktop's starter may not have on its search path.
    env: { ...env, PATH: [dirname(execPath), env.PATH].filter(Boolean).join(delimiter) },
  })
  if (code !== 0) throw new Error(`Text recognition ended with ${code ?? signal}\n${stderr}`)
  if (stderr) console.warn('OCR Error:', stderr)
  return String(stdout).trim()
}

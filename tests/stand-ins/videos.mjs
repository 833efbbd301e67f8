// The answers of the service stand-in to the requests of video projects.
//
// Chat models: "storyboard" writes as many scenes as it is asked for; "hostile" fills its scenes with markup, quotes,
// paths and values that are no texts.
// POST …/images/generations: "picture" takes no `response_format`; "picture-link" answers with an address of its own;
// "picture-denied" refuses and repeats the key.
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const TOPICS = [
  'Trees cool cities',
  'Shade saves power',
  'Roots hold water',
  'Leaves clean the air',
  'Plant one today',
]

export function storyboard({ messages }) {
  const { sceneCount } = JSON.parse(messages.at(-1).content)
  const scenes = Array.from({ length: sceneCount }, (_, index) => ({
    id: `Scene ${index + 1}`,
    title: TOPICS[index % TOPICS.length],
    voiceover: `${TOPICS[index % TOPICS.length]}, and everybody on the street feels it.`,
    visual: 'A street in summer',
    bullets: ['Six degrees cooler', 'Measured in forty streets'],
    durationSeconds: 99,
  }))
  return `Here it is:\n\`\`\`json\n${JSON.stringify({ title: 'Trees', subtitle: 'Why they matter', scenes })}\n\`\`\``
}

export const HOSTILE = `"><script>document.title='pwned'</script><img src=x onerror="document.title='pwned'"> $& $' ../../x`

export const hostileStoryboard = () =>
  JSON.stringify({
    title: HOSTILE,
    subtitle: HOSTILE,
    scenes: [
      {
        id: '../../../escape" onload="x',
        title: HOSTILE,
        voiceover: HOSTILE,
        visual: HOSTILE,
        bullets: [HOSTILE],
      },
      null,
      {
        id: {},
        title: { text: 'no' },
        voiceover: ['no'],
        bullets: [null, { a: 1 }, '</div></section>'],
        stat: HOSTILE,
      },
      { title: '</style><style>*{display:none}', voiceover: '{{constructor}}', detail: HOSTILE },
    ],
  })

export async function generateImage(response, { model, response_format: format }, key, address) {
  const send = (status, body) =>
    response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
  if (model === 'picture-denied') return send(401, { error: { message: `Incorrect API key: ${key}` } })
  if (format) return send(400, { error: { message: "Unknown parameter: 'response_format'." } })
  if (model === 'picture-link') return send(200, { data: [{ url: `${address}/picture.png` }] })
  send(200, { data: [{ b64_json: (await drawPicture()).toString('base64') }] })
}

export async function drawPicture() {
  const picture = [
    '-f',
    'lavfi',
    '-i',
    'testsrc2=s=768x432',
    '-frames:v',
    '1',
    '-f',
    'image2pipe',
    '-c:v',
    'png',
    '-',
  ]
  const options = { encoding: 'buffer', maxBuffer: 10_000_000 }
  return (await promisify(execFile)('ffmpeg', ['-v', 'error', ...picture], options)).stdout
}

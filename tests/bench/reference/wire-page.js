// Runs in a page of the application: the same work over the application's bridge and over a bare socket.
const BATCH = 10 // the page's clock is too coarse for a single request
const SIZES = [1, 10, 200, 50] // megabytes; the last is timed
const PUSHES = 5000

const bridge = {
  ask: (question) => hostChannel.invoke('ask', question),
  onPush: (listener) => hostChannel.on('renderer-message', (_event, payload) => listener(payload)),
}

async function openBareSocket(address) {
  const socket = new WebSocket(address)
  socket.binaryType = 'arraybuffer'
  await new Promise((resolve) => {
    socket.onopen = resolve
  })
  let answered
  let pushed
  socket.onmessage = ({ data }) =>
    String(data).startsWith('push') ? pushed(Number(data.slice(4))) : answered(data)
  return {
    ask: (question) =>
      new Promise((resolve) => {
        answered = resolve
        socket.send(question)
      }),
    onPush(listener) {
      pushed = listener
    },
  }
}

const timed = async (work) => {
  const started = performance.now()
  await work()
  return performance.now() - started
}

/** Returns how long the work takes, and the longest time for which the page is blocked meanwhile. */
async function watched(work) {
  let last = performance.now()
  let block = 0
  const beat = () => {
    const now = performance.now()
    block = Math.max(block, now - last)
    last = now
  }
  const heart = setInterval(beat)
  const time = await timed(work)
  beat()
  clearInterval(heart)
  return { time, block }
}

async function measureBytes(send) {
  const runs = []
  for (const size of SIZES) runs.push(await watched(send(size * 1e6)))
  return { time: runs.at(-1).time, block: Math.max(...runs.map(({ block }) => block)) }
}

async function measure({ ask, onPush }) {
  const requests = []
  for (let batch = 0; batch < 200; batch++) {
    const time = await timed(async () => {
      for (let i = 0; i < BATCH; i++) await ask('a small question')
    })
    requests.push(time / BATCH)
  }
  const order = []
  const allPushed = new Promise((resolve) => {
    onPush((number) => {
      if (order.push(number) === PUSHES) resolve()
    })
  })
  const pushes = await timed(() => Promise.all([ask(`push ${PUSHES}`), allPushed]))
  if (order.some((number, index) => number !== index)) throw new Error('Pushes came out of order')
  const upload = await measureBytes((size) => {
    const bytes = new Uint8Array(size).fill(1) // memory that was never written costs nothing to read
    return () => ask(bytes)
  })
  const download = await measureBytes((size) => () => ask(`send ${size}`))
  return {
    request: requests.sort((a, b) => a - b)[100],
    pushes,
    upload: upload.time,
    uploadBlock: upload.block,
    download: download.time,
    downloadBlock: download.block,
  }
}

const bareAddress = await hostChannel.invoke('bare-address')
const bare = await openBareSocket(bareAddress)
await measure(bare) // Both connections are warmed up first.
await measure(bridge)
await hostChannel.invoke('measured', { bridge: await measure(bridge), bare: await measure(bare) })

// Runs in a page of the application: the same work over the application's bridge and over a bare socket.
const BATCH = 10 // the page's clock is too coarse for a single request
const BYTES = 50_000_000
const PUSHES = 5000

/**
 * Has the same two functions as the result of openBareSocket(), so measure() can take either.
 */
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
  // There is room for one open question. A second ask() before the answer would replace the
  // resolver, and the first promise would never settle.
  let answered
  let pushed
  // "push42" goes to the listener as 42, anything else settles the question. Bytes become "[object
  // ArrayBuffer]" as a string and so count as an answer.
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

async function measure({ ask, onPush }) {
  const requests = []
  for (let batch = 0; batch < 200; batch++) {
    const time = await timed(async () => {
      for (let i = 0; i < BATCH; i++) await ask('a small question')
    })
    // A batch of 8 ms counts as 0.8 ms for each request.
    requests.push(time / BATCH)
  }
  const order = []
  // The listener is set before the pushes are asked for, or the first ones could be missed. push()
  // returns the new length, so the last expected number resolves the promise.
  const allPushed = new Promise((resolve) => {
    onPush((number) => {
      if (order.push(number) === PUSHES) resolve()
    })
  })
  const pushes = await timed(() => Promise.all([ask(`push ${PUSHES}`), allPushed]))
  if (order.some((number, index) => number !== index)) throw new Error('Pushes came out of order')
  const upload = new Uint8Array(BYTES)
  // Index 100 of the 200 sorted times is the upper of the two middle ones. The properties are
  // evaluated in order, so the upload ends before the download starts.
  return {
    request: requests.sort((a, b) => a - b)[100],
    pushes,
    upload: await timed(() => ask(upload)),
    download: await timed(() => ask(`send ${BYTES}`)),
  }
}

const bareAddress = await hostChannel.invoke('bare-address')
const bare = await openBareSocket(bareAddress)
await measure(bridge) // both ways warm
await measure(bare)
// Measured one after the other, so that the two ways don't compete. This message also ends the
// benchmark on the host.
await hostChannel.invoke('measured', { bridge: await measure(bridge), bare: await measure(bare) })

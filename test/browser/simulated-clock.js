// Hands the page a clock of its own before its script runs: frames, timers and the time of day move only
// when `simulation.run` drives them, as fast as the machine can. Chance is the same each time.
{
  const { port1, port2 } = new MessageChannel()
  const frames = new Map()
  const timers = new Map()
  const midnight = Date.now()
  const laterInRealTime = window.setTimeout.bind(window)
  let now = 1000
  let handle = 0
  let running = false

  performance.now = () => now
  Date.now = () => midnight + now
  window.requestAnimationFrame = (callback) => {
    frames.set(++handle, callback)
    return handle
  }
  window.cancelAnimationFrame = (id) => frames.delete(id)
  window.setTimeout = (callback, ms = 0, ...values) => {
    const id = ++handle
    const timer = { at: now + Number(ms), run: () => callback(...values) }
    timers.set(id, timer)
    // Whoever only lets others go first gets their turn while the clock stands, or she would never have loaded.
    if (!Number(ms)) laterInRealTime(() => !running && timers.delete(id) && timer.run())
    return id
  }
  window.clearTimeout = (id) => timers.delete(id)

  // Files come in real time. The clock waits for them, or on a busy machine hours would pass meanwhile.
  let loading = 0
  const hold = async (work) => {
    loading++
    try {
      return await work
    } finally {
      loading--
    }
  }
  const load = window.fetch
  const fetched = async (request) => {
    const response = await load(...request)
    await response.clone().arrayBuffer()
    return response
  }
  window.fetch = (...request) => hold(fetched(request))
  const holdDuring = (owner, ...members) => {
    for (const member of members) {
      const work = owner[member]
      owner[member] = function (...values) {
        return hold(work.apply(this, values))
      }
    }
  }
  holdDuring(Response.prototype, 'arrayBuffer', 'blob', 'json', 'text')
  holdDuring(HTMLImageElement.prototype, 'decode')
  holdDuring(window, 'createImageBitmap')

  // The page's other tasks get their turn: one may only hand what has come to the next.
  const TURNS = 3
  const breathe = async () => {
    for (let turn = 0; turn < TURNS; turn = loading > 0 ? 0 : turn + 1) {
      await new Promise((done) => {
        port1.onmessage = done
        port2.postMessage(null)
      })
    }
  }

  const runTimers = (until) => {
    for (;;) {
      const [next] = [...timers].filter(([, { at }]) => at <= until).sort(([, a], [, b]) => a.at - b.at)
      if (!next) return
      const [id, timer] = next
      timers.delete(id)
      now = Math.max(now, timer.at)
      timer.run()
    }
  }

  let seed = 1
  Math.random = () => {
    seed = (seed * 48_271) % 2_147_483_647
    return seed / 2_147_483_647
  }

  window.simulation = {
    hold,
    /** Display callbacks that the page was given. */
    callbacks: 0,
    /** Lets so many ms pass on a display of 60 Hz. `drawn` is told of each frame. */
    async run(ms, drawn) {
      running = true
      const end = now + ms
      const refresh = 1000 / 60
      while (now < end) {
        const next = Math.min(end, now + refresh)
        runTimers(next)
        now = next
        const due = [...frames.values()]
        frames.clear()
        window.simulation.callbacks += due.length
        for (const callback of due) callback(now)
        drawn?.()
        await breathe()
      }
      // Nothing is left that would come sooner or later in real time.
      runTimers(now)
      await breathe()
      running = false
    },
  }
}

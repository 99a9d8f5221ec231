// Workers answer in real time. With a clock in the test's hands each answer takes its own while of that clock,
// as long as on a slow phone at times, and always the same.
{
  const LATE = { least: 20, more: 600 } // ms
  const post = Worker.prototype.postMessage
  const pending = new Map()
  let seed = 1
  Worker.prototype.postMessage = function (task, ...rest) {
    const { id, drop } = Object(task)
    pending.get(drop)?.()
    if (id !== undefined) {
      window.simulation.hold(new Promise((done) => pending.set(id, done)))
      seed = (seed * 48_271) % 2_147_483_647
      const ms = LATE.least + LATE.more * (seed / 2_147_483_647) ** 3
      const due = new Promise((done) => setTimeout(done, ms))
      const take = (event) => {
        if (event.data?.id !== id) return
        this.removeEventListener('message', take, true)
        event.stopImmediatePropagation()
        pending.get(id)()
        due.then(() => this.dispatchEvent(new MessageEvent('message', { data: event.data })))
      }
      this.addEventListener('message', take, true)
    }
    post.call(this, task, ...rest)
  }
}

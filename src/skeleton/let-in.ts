/** Lets everybody who waits have a turn, on the page or in a worker, and no more: a timer would rest for 4 ms each time. */
export const letIn = (): Promise<void> =>
  new Promise((done) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      done()
    }
    port2.postMessage(null)
  })

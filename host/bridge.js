// What the phone's web view does before the page's own script runs: the three message handlers.
// The page's messages go to the phone's screen around it, and stay in `hostMessages` for tests.
{
  const messages = []
  const ask = async (address, body) => {
    const reply = await fetch(address, { method: 'POST', body: JSON.stringify(body) })
    if (!reply.ok) throw new Error('The phone’s storage doesn’t answer.')
    return reply.json()
  }
  const handler = (postMessage) => ({ postMessage })
  window.hostMessages = messages
  window.webkit = {
    messageHandlers: {
      puppy: handler((message) => {
        const copy = structuredClone(message)
        messages.push(copy)
        if (window.parent !== window) window.parent.postMessage({ stage: copy }, location.origin)
      }),
      store: handler((call) => ask('/host/store', call)),
      // No decision service here: every choice is left to the page's local rules, unless a test scripts answers.
      instinct: handler(async (question) => window.hostAnswer?.(question) ?? { state: 'off' }),
    },
  }
}

// What the phone's web view does before the page's own script runs: the three message handlers.
// The page's messages go to the phone's screen around it, and stay in `hostMessages` for tests.
{
  const messages = []
  const ask = async (address, body) => {
    const reply = await fetch(address, { method: 'POST', body: JSON.stringify(body) }).catch(() => null)
    if (!reply?.ok) throw new Error('The phone doesn’t answer.')
    return reply.json()
  }
  const tellPhone = (message) => {
    if (window.parent !== window) window.parent.postMessage({ stage: message }, location.origin)
  }
  const handler = (postMessage) => ({ postMessage })
  window.hostMessages = messages
  window.webkit = {
    messageHandlers: {
      puppy: handler((message) => {
        const copy = structuredClone(message)
        messages.push(copy)
        tellPhone(copy)
      }),
      store: handler(async (call) => {
        const reply = await ask('/host/store', call)
        if (call.method === 'photos-save' && reply.ok) tellPhone({ type: 'photo', id: reply.value.id })
        return reply
      }),
      // The phone sets how well the decision service answers; a test may answer itself.
      instinct: handler(
        async (question) =>
          window.hostAnswer?.(question) ??
          ask('/host/instinct', { ...question, pace: window.hostService ?? 'none' }),
      ),
    },
  }
}

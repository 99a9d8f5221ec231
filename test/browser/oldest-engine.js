// Takes away what the oldest phones that she runs on don't know yet (iOS 16.4), so that nothing of hers relies on it.
{
  const missing = [
    [URL, 'canParse', 'parse'],
    [Object, 'groupBy'],
    [Map, 'groupBy'],
    [Promise, 'withResolvers', 'try'],
    [AbortSignal, 'any'],
    [Set.prototype, 'union', 'intersection', 'difference', 'isSubsetOf', 'isSupersetOf', 'isDisjointFrom'],
    [
      Object.getPrototypeOf(Object.getPrototypeOf([].values())),
      'map',
      'filter',
      'take',
      'drop',
      'flatMap',
      'reduce',
      'toArray',
      'forEach',
      'some',
      'every',
      'find',
    ],
    [ReadableStream.prototype, Symbol.asyncIterator, 'values'],
    [Uint8Array.prototype, 'toBase64', 'toHex'],
    [Element.prototype, 'checkVisibility'],
    [window, 'requestIdleCallback'],
  ]
  for (const [owner, ...names] of missing) for (const name of names) delete owner[name]
  const listen = EventTarget.prototype.addEventListener
  EventTarget.prototype.addEventListener = function (type, ...rest) {
    if (type !== 'scrollend') listen.call(this, type, ...rest)
  }
}

/**
 * Those of `all` that were asked for by name, or all of them when none was. Refuses a name that none of them has: a check
 * that looks at nothing would pass.
 */
export function chosen<T>(
  all: readonly T[],
  nameOf: (one: T) => string,
  asked: readonly string[],
): readonly T[] {
  const unknown = asked.filter((name) => !all.some((one) => nameOf(one) === name))
  if (unknown.length)
    throw new Error(`Nothing is called ${unknown.join(', ')}. There are: ${all.map(nameOf).join(', ')}`)
  return asked.length ? all.filter((one) => asked.includes(nameOf(one))) : all
}

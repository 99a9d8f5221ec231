import { EYES, SKELETON } from './skeleton'

/** What the page knows of her besides her looks: the joints that poses and clips control, and her body poses. */
export function library() {
  const rest = Object.fromEntries(
    SKELETON.filter(({ name }) => !EYES.includes(name)).map(({ name }) => [name, true]),
  )
  return { version: 1, name: 'Puppy', rest, poses: [] }
}

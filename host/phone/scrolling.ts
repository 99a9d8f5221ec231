/** A list that hasn't moved for so long rests: not every engine tells of it. */
const RESTS = 250 // ms

/**
 * Tells while the user scrolls a list, again and again, and once when it is over. A list that moves
 * by itself, for a new line, doesn't count.
 */
export function followScrolling(list: HTMLElement, told: (scrolling: boolean) => void): void {
  let scrolling = false
  let resting: ReturnType<typeof setTimeout>
  const byHand = () => {
    scrolling = true
  }
  list.addEventListener('wheel', byHand, { passive: true })
  list.addEventListener('touchmove', byHand, { passive: true })
  // The list goes on after the finger has left it.
  list.addEventListener('scroll', () => {
    if (!scrolling) return
    told(true)
    clearTimeout(resting)
    resting = setTimeout(() => {
      scrolling = false
      told(false)
    }, RESTS)
  })
}

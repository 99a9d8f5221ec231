/**
 * Tells while the user scrolls a list, again and again, and once when it is over. A list that moves
 * by itself, for a new line, doesn't count.
 */
export function followScrolling(list: HTMLElement, told: (scrolling: boolean) => void): void {
  let scrolling = false
  const byHand = () => {
    scrolling = true
  }
  list.addEventListener('wheel', byHand, { passive: true })
  list.addEventListener('touchmove', byHand, { passive: true })
  // The list goes on after the finger has left it.
  list.addEventListener('scroll', () => scrolling && told(true))
  list.addEventListener('scrollend', () => {
    if (scrolling) told(false)
    scrolling = false
  })
}

/** The pictures of the looks that this phone keeps for a character, by the look's id. */
export class LookPictures {
  private pictures: ReadonlyMap<string, string> = new Map()
  private known = ''

  /** `came` runs when there are other pictures than before. */
  constructor(
    readonly slug: string,
    private readonly came: () => void,
  ) {}

  of(id: string): string | undefined {
    return this.pictures.get(id)
  }

  /** Reads them again when she has other looks than last time. */
  async follow(ids: readonly string[]): Promise<void> {
    const now = ids.join()
    if (now === this.known) return
    this.known = now
    const body = JSON.stringify({ method: 'looks-list', slug: this.slug })
    const reply = await fetch('/host/store', { method: 'POST', body }).catch(() => null)
    if (!reply?.ok) {
      this.known = '' // The cards keep the pictures that they have, until there is a connection.
      return
    }
    const { value = [] } = (await reply.json()) as { value?: { id: string; thumbnail?: string }[] }
    this.pictures = new Map(value.flatMap(({ id, thumbnail }) => (thumbnail ? [[id, thumbnail]] : [])))
    this.came()
  }
}

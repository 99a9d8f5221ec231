/** The pictures that this phone keeps of a character: of her looks, by the look's id, and the user's photos. */
export class LookPictures {
  private pictures: ReadonlyMap<string, string> = new Map()
  private known = ''
  /** Their addresses, newest first. */
  photos: readonly string[] = []

  /** `came` runs when there are other pictures than before. */
  constructor(
    readonly slug: string,
    private readonly came: () => void,
  ) {}

  of(id: string): string | undefined {
    return this.pictures.get(id)
  }

  /** Reads those of her looks again when she has others than last time. */
  async follow(ids: readonly string[]): Promise<void> {
    const now = ids.join()
    if (now === this.known) return
    this.known = now
    const looks = await this.kept<{ id: string; thumbnail?: string }>('looks-list')
    if (!looks) {
      this.known = '' // The cards keep the pictures that they have, until there is a connection.
      return
    }
    this.pictures = new Map(looks.flatMap(({ id, thumbnail }) => (thumbnail ? [[id, thumbnail]] : [])))
    this.came()
  }

  /** Reads the photos again. */
  async readPhotos(): Promise<void> {
    const ids = (await this.kept<string>('photos-list')) ?? []
    this.photos = ids.map((id) => `/photos/${id}.png`)
    this.came()
  }

  private async kept<Entry>(method: string): Promise<readonly Entry[] | null> {
    const body = JSON.stringify({ method, slug: this.slug })
    const reply = await fetch('/host/store', { method: 'POST', body }).catch(() => null)
    if (!reply?.ok) return null
    const { value = [] } = (await reply.json()) as { value?: readonly Entry[] }
    return value
  }
}

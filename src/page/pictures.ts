import type { Avatar3D } from '../renderer/avatar3d'
import { part } from '../renderer/patience'
import { lookThumbnail, type ThumbnailOptions } from '../stage/look-thumbnail'
import { messageOf, store, tellUser } from './bridge'
import type { Page } from './page'
import { nextFrame, sleep } from './sleep'

/** A photo in pixels, and the stage it is taken on: the same shape, so that nothing of her is cut off. */
const PHOTO = Object.freeze({ width: 1080, height: 1350 })
const PHOTO_STAGE = Object.freeze({ width: 720, height: 900 })
const PHOTO_TRIES = 10 // frames
/** A page that is hidden meanwhile gets no frames. */
const FRAME_LIMIT = 250 // ms
const NO_PHOTO = 'The photo could not be taken.'

const FLASH = { brightness: 2.2, ms: 260 }

const compositorPart = part(() => import('../stage/compositor'))

const CARD = { usual: 384, least: 64, most: 1024 } // pixels

type PictureOptions = Omit<ThumbnailOptions, 'state' | 'now'>

/** Pictures of her, for the user and for the app's lists. */
export class Pictures {
  constructor(private readonly page: Page) {}

  /** Takes a photo and gives it to the app; gives the id it is kept under, or the empty text. */
  async photo(): Promise<string> {
    try {
      const { avatar, address } = this.page
      if (!avatar) throw new Error('She is not here yet.')
      const png = await this.photoPicture()
      if (!png) throw new Error(NO_PHOTO)
      const { ok, error, value } = await store({ method: 'photos-save', slug: address.slug, png })
      if (!ok) throw new Error(error || NO_PHOTO)
      return String((value as { id?: unknown } | undefined)?.id ?? '')
    } catch (error) {
      tellUser(messageOf(error))
      return ''
    }
  }

  /** Her as the last frame drew her, full length or only her face, in a light studio, as a PNG data URL. */
  async photoPicture({ flash = false, ofFace = false } = {}): Promise<string | null> {
    const { page } = this
    const { avatar } = page
    if (!avatar || !page.visible || document.hidden) return null
    // Drawn at the photo's own size: what is scaled up is not sharp.
    const hasFace = ofFace || page.face.makes(performance.now())
    const options = { ...PHOTO, type: 'image/png', hasFace, ofFace }
    const picture = await this.nextPicture(avatar, options, PHOTO_TRIES)
    if (!picture || page.avatar !== avatar) return null
    const image = new Image()
    image.src = picture
    const compositor = compositorPart().catch(() => {
      throw new Error(NO_PHOTO) // Without a connection its file may not come.
    })
    const [{ Compositor }] = await Promise.all([compositor, image.decode()])
    const photo = document.createElement('canvas')
    photo.width = PHOTO.width
    photo.height = PHOTO.height
    const { width: w, height: h } = PHOTO_STAGE
    new Compositor(photo.getContext('2d')!, PHOTO).draw([{ image, x: 0, y: 0, w, h }], PHOTO_STAGE)
    const png = photo.toDataURL('image/png')
    // Before that, it would hold her white on a slow phone.
    if (flash && !page.reduce) flashStage()
    return png
  }

  /** The look she wears, from the first of the next frames that shows her whole. Null when none of them does. */
  async nextPicture(avatar: Avatar3D, options: PictureOptions, frames: number): Promise<string | null> {
    for (let tries = 0; tries < frames; tries++) {
      await Promise.race([nextFrame(), sleep(FRAME_LIMIT)])
      const picture = this.lookPicture(avatar, options)
      if (picture) return picture
    }
    return null
  }

  /** A square face card as a data URL; null before she is here. The size in pixels. */
  faceCard(size: number): string | null {
    const { avatar, loop } = this.page
    if (!avatar) return null
    const side = Math.min(CARD.most, Math.max(CARD.least, Math.round(size || CARD.usual)))
    const card = avatar.snapshot(side)
    // Her face must not be left on the stage's canvas, whoever sees that next.
    avatar.renderer.clear()
    loop.paint()
    return card
  }

  /** The look she wears, as the last frame drew her. Null when this moment can't show it. */
  private lookPicture(avatar: Avatar3D, options: PictureOptions): string | null {
    const { lastFrameState: state, loop } = this.page
    if (avatar !== this.page.avatar || !state) return null
    const picture = lookThumbnail(avatar, { ...options, state, now: performance.now() })
    loop.paint()
    return picture
  }
}

function flashStage(): void {
  const from = { filter: `brightness(${FLASH.brightness})` }
  const to = { filter: 'brightness(1)' }
  document.getElementById('stage')?.animate([from, to], { duration: FLASH.ms, easing: 'ease-out' })
}

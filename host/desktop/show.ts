/*
 * Connects the panel's controls to her moves, her speech and the recording of a film. Opening
 * fills in the move buttons and attaches the handlers for speaking and recording, so those
 * controls do nothing before it. A spoken line becomes the caption and goes to the voice, whose
 * audio comes back to the mouth that the signal is read from. While a recorder exists, each frame
 * handed in is cut out, composed with the caption and added to the film; stopping turns the result
 * into a player and a download link.
 */
import { createSpeechPlayer } from '../../src/page/speech-player'
import type { Avatar3D } from '../../src/renderer/avatar3d'
import type { VoiceSignal } from '../../src/renderer/frame-state'
import { BACKDROP_LABELS, BACKDROPS, backdropOf } from '../../src/stage/backdrops'
import type { Caption } from '../../src/stage/caption'
import { ReplyVoice as Mouth } from '../../src/stage/reply-voice'
import { ReplyVoice } from '../phone/reply-voice'
import { Cutout } from './cutout'
import type { HerWindow } from './her-window'
import { ShowRecorder } from './show-recorder'

/** The part of the panel where she performs, and a film is made of it. */
export class Show {
  private readonly mouth = new Mouth(() => performance.now(), createSpeechPlayer)
  private readonly voice = new ReplyVoice({ call: (member, ...args) => this.hear(member, args) })
  private her: HerWindow | null = null
  private recorder: ShowRecorder | null = null
  private caption: Caption | null = null
  private readonly cutout = new Cutout()

  constructor(
    private readonly slug: string,
    private readonly name: string,
  ) {
    for (const backdrop of BACKDROPS)
      elementOf('backdrop').append(new Option(BACKDROP_LABELS[backdrop], backdrop))
  }

  /** She is here: her moves can be chosen, and a film can begin. */
  open(her: HerWindow): void {
    this.her = her
    const { motion } = her.avatar
    const move = (label: string, act: () => void) => {
      const button = document.createElement('button')
      button.type = 'button'
      button.textContent = label
      button.addEventListener('click', () => {
        act()
        her.repaint()
      })
      return button
    }
    // Returns at once, so the click repaints without waiting for the clip; a clip that fails only
    // reaches the console.
    const play = (id: string) => motion?.play(id).catch((error: unknown) => console.error(error))
    const moves = [...(motion?.clips.values() ?? [])].map(({ id, label }) =>
      move(label ?? id, () => play(id)),
    )
    if (moves.length > 0) moves.unshift(move('Stop', () => motion?.stop()))
    elementOf('moves').replaceChildren(...moves)
    elementOf('say').addEventListener('submit', (event) => {
      event.preventDefault()
      void this.say()
    })
    const record = elementOf<HTMLButtonElement>('record')
    record.disabled = false
    // Whether a recorder exists decides what the click does, so no separate flag has to be kept in
    // step with it.
    record.addEventListener('click', () => (this.recorder ? void this.end() : this.begin()))
  }

  /** Her mouth now. */
  signal(now: number): VoiceSignal {
    this.mouth.tick(now)
    return this.mouth.signal(now)
  }

  /** Takes a frame that was just drawn into the film, when one is made. */
  frame(avatar: Avatar3D): void {
    const { recorder, slug, caption } = this
    const { canvas } = avatar
    if (!recorder) return
    // These are the canvas's layout sizes, not its pixel buffer, and the cutout and the recorder
    // must get the same ones.
    const { clientWidth: width, clientHeight: height } = canvas
    const now = performance.now()
    const actor = this.cutout.take(slug, avatar, { width, height }, { now, speaking: caption !== null })
    recorder.frame(actor, { width, height }, { speaker: slug, caption })
    const { seconds } = recorder
    // Until the film has data the button keeps the plain "Stop" that it got at the beginning.
    if (seconds === null) return
    // 65 seconds read as 1:05, and 600 as 10:00.
    const time = `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
    elementOf('record').textContent = `Stop · ${time}`
  }

  private begin(): void {
    const backdrop = backdropOf(elementOf<HTMLSelectElement>('backdrop').value)
    // Comes before the controls change: if no recorder can be made, the button and her stage mode
    // stay as they were.
    this.recorder = new ShowRecorder(backdrop, this.voice.record())
    this.film(true)
  }

  private async end(): Promise<void> {
    const { recorder } = this
    // Cleared before the wait, so no later frame goes to a recorder that is stopping, and another
    // click begins a new film.
    this.recorder = null
    this.film(false)
    if (recorder) showFilm(await recorder.stop(), this.name)
  }

  private film(on: boolean): void {
    elementOf('record').classList.toggle('on', on)
    elementOf('record').textContent = on ? 'Stop' : 'Record'
    // The recorder was given its backdrop when it was made, so another choice would have no effect
    // on this film.
    elementOf<HTMLSelectElement>('backdrop').disabled = on
    if (!this.her) return
    this.her.recording = on
    // Before a camera she stands as on a stage.
    this.her.avatar.options?.setStageMode(on, performance.now())
    this.her.repaint()
  }

  private async say(): Promise<void> {
    const field = elementOf<HTMLInputElement>('line')
    const text = field.value.trim()
    if (!text) return
    field.value = ''
    // A new object for each line: the comparison after the wait is by identity, and tells even the
    // same words said twice apart.
    const caption = { text, who: this.name }
    this.caption = caption
    this.her?.walks.hear(text)
    this.her?.repaint()
    await this.voice.say(text)
    // She may be saying something else by now.
    if (this.caption === caption) this.caption = null
  }

  /** Her voice hands its sound to her mouth as it does to the phone's page. */
  private hear(member: string, args: readonly unknown[]): undefined {
    if (member === 'hush') this.mouth.hush()
    if (member !== 'audio') return
    const [pcm, playAt, sentAt, epoch] = args
    this.mouth.audio({ pcm, playAt, sentAt, epoch }, null)
    this.her?.repaint()
  }
}

function showFilm(film: Blob, name: string): void {
  const place = elementOf('film')
  const before = place.querySelector('video')
  // The old player and its download link share this address, and both are replaced below.
  if (before) URL.revokeObjectURL(before.src)
  const player = document.createElement('video')
  player.controls = true
  player.playsInline = true
  const missing = () => place.replaceChildren('The film was too short. Record a little longer.')
  player.onerror = missing
  player.onloadedmetadata = () => {
    if (!player.videoWidth) missing()
  }
  player.src = URL.createObjectURL(film)
  const save = document.createElement('a')
  save.href = player.src
  // Compares only the beginning, as the type may go on with codecs.
  save.download = `${name}.${film.type.startsWith('video/mp4') ? 'mp4' : 'webm'}`
  save.textContent = 'Save the film'
  place.replaceChildren(player, save)
}

export function elementOf<Kind extends HTMLElement>(id: string): Kind {
  const element = document.getElementById(id)
  if (!element) throw new Error(`The desktop's page has no ${id}`)
  // The cast isn't checked: the caller must name the element type that the page really has.
  return element as Kind
}

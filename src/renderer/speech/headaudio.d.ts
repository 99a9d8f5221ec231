/** The parts of the speech processor that we use; the package brings no types. */
declare module '@met4citizen/headaudio/modules/processor.mjs' {
  /** One window of 32 ms, every 16 ms. */
  interface GateEvent {
    /** The window's end in seconds since the first sample. */
    readonly t: number
    /** How many windows the gate has been open; 0 while it is closed. */
    readonly active: number
  }

  export class Processor {
    constructor(
      options: {
        sampleRate: number
        processorOptions?: { vadEventsEnabled?: boolean }
        /** Levels at which the gate opens and closes, dB. */
        parameterData?: { vadGateActiveDb?: number; vadGateInactiveDb?: number }
      },
      sink: { port: { postMessage(event: GateEvent): void } },
    )
    /** The latest window: the logarithm of its energy in 40 mel bands. */
    readonly mfcc: { readonly melEnergies: Float32Array }
    /** Runs at once and emits its events meanwhile. */
    process(samples: Float32Array): void
  }
}

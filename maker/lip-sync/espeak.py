"""Speaks each line of standard input with espeak-ng and keeps the moment of every phoneme.

python3 espeak.py VOICE SPEED PITCH FOLDER   writes FOLDER/N.wav and .json: [[phoneme, start in seconds], ...]
SPEED is in words a minute, PITCH from 0 to 99. The command-line programme can't tell those moments, so this calls
its library.
"""

import ctypes
import json
import sys
import wave

PHONEME = 7
RETRIEVE, PHONEME_EVENTS_IN_IPA = 1, 3
UTF8 = 1
SPEED, PITCH = 1, 3


class Event(ctypes.Structure):
    _fields_ = [
        ("type", ctypes.c_int),
        ("identifier", ctypes.c_uint),
        ("text_position", ctypes.c_int),
        ("length", ctypes.c_int),
        ("audio_position", ctypes.c_int),
        ("sample", ctypes.c_int),
        ("user_data", ctypes.c_void_p),
        ("name", ctypes.c_char * 8),
    ]


espeak = ctypes.CDLL("libespeak-ng.so.1")
rate = espeak.espeak_Initialize(RETRIEVE, 0, None, PHONEME_EVENTS_IN_IPA)
sound = bytearray()
phonemes = []


@ctypes.CFUNCTYPE(ctypes.c_int, ctypes.c_void_p, ctypes.c_int, ctypes.POINTER(Event))
def take(samples, count, events):
    if samples and count:
        sound.extend(ctypes.string_at(samples, 2 * count))
    i = 0
    while events[i].type:
        if events[i].type == PHONEME:
            phonemes.append((events[i].name.decode("utf8", "ignore"), events[i].sample / rate))
        i += 1
    return 0


espeak.espeak_SetSynthCallback(take)
voice, speed, pitch, folder = sys.argv[1:]
for number, line in enumerate(sys.stdin):
    sound.clear()
    phonemes.clear()
    espeak.espeak_SetVoiceByName(voice.encode())
    espeak.espeak_SetParameter(SPEED, int(speed), 0)
    espeak.espeak_SetParameter(PITCH, int(pitch), 0)
    text = line.strip().encode() + b"\0"
    espeak.espeak_Synth(text, len(text), 0, 1, 0, UTF8, None, None)
    espeak.espeak_Synchronize()
    name = f"{folder}/{number}"
    with wave.open(f"{name}.wav", "wb") as file:
        file.setparams((1, 2, rate, 0, "NONE", ""))
        file.writeframes(bytes(sound))
    with open(f"{name}.json", "w") as file:
        json.dump(phonemes, file)

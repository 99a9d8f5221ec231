"""Teaches the lip-sync net: python3 learn.py FOLDER CONTEXT WIDTH WIDTH... writes FOLDER/visemes.bin.

FOLDER holds for each teacher frames of speech (1.frames: 32-bit floats, so many bands a frame), the sound that each
belongs to (1.sounds: bytes), and how many frames each stretch of speech has (1.runs: 32-bit integers): a net that looks
CONTEXT frames to each side doesn't look beyond.
Run it with OPENBLAS_NUM_THREADS=1: these products are too small to share out.
"""

import sys
from pathlib import Path

import numpy as np

PASSES = 3
BATCH = 512
PACE = 0.003
DECAY = 1e-4
# After five passes in lighter disguises it knew its teachers better, and took more of a stranger's n for m.
NOISE = 0.12  # decades
THROAT = 0.12  # most that the bands are stretched
BLUR = 0.5  # most that a band takes from its neighbours
ROOM = 0.4  # decades, most that a room adds to a band

SILENCE, LIPS = 0, [1, 2, 15]
# A missed "p" is seen, a missed moment of silence isn't.
WEIGHTS = np.ones(16, np.float32)
WEIGHTS[LIPS] = 1.25
WEIGHTS[SILENCE] = 0.7

folder, context, *widths = sys.argv[1:]
context, widths = int(context), [int(width) for width in widths]
bands = widths[0] // (2 * context + 1)


def heard(kind, form):
    """One kind of file from every teacher, one after another."""
    return np.concatenate([np.fromfile(part, form) for part in sorted(Path(folder).glob(f"*.{kind}"))])


frames = heard("frames", np.float32).reshape(-1, bands)
sounds = heard("sounds", np.uint8).astype(int)
ends = np.cumsum(heard("runs", np.uint32).astype(int))
run = np.searchsorted(ends, np.arange(len(frames)), side="right")
first, last = np.concatenate([[0], ends])[run], ends[run] - 1
around = np.arange(-context, context + 1)
random = np.random.default_rng(1)


def disguise():
    """Another throat stretches the bands and blurs them, another room lays a slow wave over them."""
    at = np.clip(np.arange(bands) * (1 + THROAT * random.uniform(-1, 1)), 0, bands - 1.001)
    low = at.astype(int)
    stretch = np.zeros((bands, bands), np.float32)
    stretch[low, np.arange(bands)] = 1 - (at - low)
    stretch[low + 1, np.arange(bands)] = at - low
    blur = BLUR * random.random()
    sides = np.eye(bands, k=1) + np.eye(bands, k=-1)
    stretch = stretch @ ((1 - blur) * np.eye(bands) + blur / 2 * sides).astype(np.float32)
    wave = np.pi * random.uniform(0.5, 2) * np.arange(bands) / bands + random.uniform(0, 2 * np.pi)
    return stretch, (ROOM * random.random() * np.sin(wave)).astype(np.float32)


layers = []
for inputs, outputs in zip(widths, widths[1:]):
    spread = np.sqrt(6 / inputs) * (0.4 if outputs == widths[-1] else 1)
    layers.append(random.uniform(-spread, spread, (inputs, outputs)).astype(np.float32))
    layers.append(np.zeros(outputs, np.float32))
means = [np.zeros_like(layer) for layer in layers]
squares = [np.zeros_like(layer) for layer in layers]

steps = len(frames) // BATCH
total = PASSES * steps
for done in range(total):
    if done % steps == 0:
        order = random.permutation(len(frames))
        loss = 0
    batch = order[done % steps * BATCH :][:BATCH]
    near = np.clip(batch[:, None] + around, first[batch, None], last[batch, None])
    stretch, room = disguise()
    disguised = frames[near] @ stretch + room
    disguised += NOISE * random.standard_normal(disguised.shape, dtype=np.float32)

    values = [disguised.reshape(BATCH, -1)]
    for i in range(0, len(layers), 2):
        value = values[-1] @ layers[i] + layers[i + 1]
        values.append(np.maximum(value, 0) if i < len(layers) - 2 else value)
    likely = np.exp(values[-1] - values[-1].max(1, keepdims=True))
    likely /= likely.sum(1, keepdims=True)

    right = sounds[batch]
    loss -= np.log(likely[np.arange(BATCH), right] + 1e-9).mean() / steps
    miss = likely
    miss[np.arange(BATCH), right] -= 1
    miss *= WEIGHTS[right][:, None] / BATCH
    pace = PACE * (0.5 + 0.5 * np.cos(np.pi * done / total)) + PACE / 100
    for i in range(len(layers) - 2, -1, -2):
        gradients = [values[i // 2].T @ miss, miss.sum(0)]
        if i > 0:
            miss = (miss @ layers[i].T) * (values[i // 2] > 0)
        for at, gradient in enumerate(gradients, i):
            means[at] += 0.1 * (gradient - means[at])
            squares[at] += 0.001 * (gradient**2 - squares[at])
            mean = means[at] / (1 - 0.9 ** (done + 1))
            square = squares[at] / (1 - 0.999 ** (done + 1))
            layers[at] -= pace * (mean / (np.sqrt(square) + 1e-8) + DECAY * layers[at])
    if done % steps == steps - 1:
        print(f"pass {done // steps + 1} of {PASSES}: loss {loss:.3f}", flush=True)

with open(f"{folder}/visemes.bin", "wb") as file:
    for weights, biases in zip(layers[::2], layers[1::2]):
        step = np.abs(weights).max() / 127
        file.write(biases.astype("<f4").tobytes() + step.astype("<f4").tobytes())
        file.write(np.round(weights / step).astype(np.int8).tobytes())

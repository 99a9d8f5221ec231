"""Teaches the lip-sync net: python3 learn.py FOLDER CONTEXT WIDTH WIDTH... writes FOLDER/visemes.bin.

FOLDER holds frames of speech (frames.f32, each so many bands), the shape that belongs to each (shapes.u8), and how
many frames each stretch of speech has (runs.u32): a net that looks CONTEXT frames to each side doesn't look beyond.
Run it with OPENBLAS_NUM_THREADS=1: these products are too small to share out.
"""

import sys

import numpy as np

PASSES = 6
BATCH = 512
PACE = 0.003
DECAY = 1e-4
NOISE = 0.12  # decades
THROAT = 0.06  # most that the bands are stretched
ROOM = 0.2  # decades, most that a room adds to a band

SILENCE, LIPS = 0, [1, 2]
# A missed "p" is seen, a missed moment of silence isn't.
WEIGHTS = np.ones(15, np.float32)
WEIGHTS[LIPS] = 1.25
WEIGHTS[SILENCE] = 0.7

folder, context, *widths = sys.argv[1:]
context, widths = int(context), [int(width) for width in widths]
bands = widths[0] // (2 * context + 1)
frames = np.fromfile(f"{folder}/frames.f32", np.float32).reshape(-1, bands)
shapes = np.fromfile(f"{folder}/shapes.u8", np.uint8).astype(int)
ends = np.cumsum(np.fromfile(f"{folder}/runs.u32", np.uint32).astype(int))
run = np.searchsorted(ends, np.arange(len(frames)), side="right")
first, last = np.concatenate([[0], ends])[run], ends[run] - 1
around = np.arange(-context, context + 1)
random = np.random.default_rng(1)


def disguise():
    """Another throat stretches the bands, another room lays a slow wave over them."""
    at = np.clip(np.arange(bands) * (1 + THROAT * random.uniform(-1, 1)), 0, bands - 1.001)
    low = at.astype(int)
    stretch = np.zeros((bands, bands), np.float32)
    stretch[low, np.arange(bands)] = 1 - (at - low)
    stretch[low + 1, np.arange(bands)] = at - low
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
    heard = frames[near] @ stretch + room
    heard += NOISE * random.standard_normal(heard.shape, dtype=np.float32)

    values = [heard.reshape(BATCH, -1)]
    for i in range(0, len(layers), 2):
        value = values[-1] @ layers[i] + layers[i + 1]
        values.append(np.maximum(value, 0) if i < len(layers) - 2 else value)
    likely = np.exp(values[-1] - values[-1].max(1, keepdims=True))
    likely /= likely.sum(1, keepdims=True)

    right = shapes[batch]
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

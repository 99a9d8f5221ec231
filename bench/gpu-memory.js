// Counts what the page allocates on the graphics card, before its script runs: `gpuMemory()` answers the bytes
// that textures, buffers and the canvas itself take now.
{
  const proto = WebGL2RenderingContext.prototype
  const bytes = new Map()
  const contexts = new Set()

  /** Bytes of a pixel by internal format; the block formats of 4 by 4 pixels as their share of a block. */
  const PIXEL = new Map([
    ...[0x8229, 0x8d48].map((format) => [format, 1]),
    ...[0x822b, 0x822d, 0x81a5].map((format) => [format, 2]),
    ...[0x1908, 0x1907, 0x8058, 0x8c43, 0x822e, 0x822f, 0x8c3a, 0x81a6, 0x88f0, 0x8cac].map((format) => [
      format,
      4,
    ]),
    ...[0x881a, 0x8230].map((format) => [format, 8]),
    ...[0x8814, 0x8d70].map((format) => [format, 16]),
    ...[0x83f0, 0x83f1, 0x8c4c, 0x8c4d, 0x8d64, 0x9274, 0x9275].map((format) => [format, 0.5]),
    ...[0x83f3, 0x8c4f, 0x8e8c, 0x8e8d, 0x9278, 0x9279, 0x93b0, 0x93d0].map((format) => [format, 1]),
  ])
  const size = (format, width, height, depth = 1) => {
    const pixel = PIXEL.get(format)
    if (!pixel) throw new Error(`No size known for format 0x${format.toString(16)}`)
    return pixel * width * height * depth
  }
  const levels = (count, format, width, height, depth = 1) => {
    let sum = 0
    for (let level = 0; level < count; level++) {
      sum += size(format, Math.max(1, width >> level), Math.max(1, height >> level), depth)
    }
    return sum
  }

  const BOUND = new Map([
    [proto.TEXTURE_2D, proto.TEXTURE_BINDING_2D],
    [proto.TEXTURE_3D, proto.TEXTURE_BINDING_3D],
    [proto.TEXTURE_2D_ARRAY, proto.TEXTURE_BINDING_2D_ARRAY],
    [proto.TEXTURE_CUBE_MAP, proto.TEXTURE_BINDING_CUBE_MAP],
    [proto.ARRAY_BUFFER, proto.ARRAY_BUFFER_BINDING],
    [proto.ELEMENT_ARRAY_BUFFER, proto.ELEMENT_ARRAY_BUFFER_BINDING],
    [proto.UNIFORM_BUFFER, proto.UNIFORM_BUFFER_BINDING],
    [proto.RENDERBUFFER, proto.RENDERBUFFER_BINDING],
  ])
  const note = (gl, target, part, amount) => {
    contexts.add(gl)
    const face = target >= 0x8515 && target <= 0x851a
    const object = gl.getParameter(BOUND.get(face ? proto.TEXTURE_CUBE_MAP : target))
    const parts = bytes.get(object) ?? new Map()
    bytes.set(object, parts.set(part, amount))
  }

  const watch = (name, look) => {
    const call = proto[name]
    proto[name] = function (...values) {
      look(this, ...values)
      return call.apply(this, values)
    }
  }
  watch('texStorage2D', (gl, target, count, format, width, height) =>
    note(gl, target, 0, levels(count, format, width, height) * (target === proto.TEXTURE_CUBE_MAP ? 6 : 1)),
  )
  watch('texStorage3D', (gl, target, count, format, width, height, depth) =>
    note(gl, target, 0, levels(count, format, width, height, depth)),
  )
  watch('texImage2D', (gl, target, level, format, ...more) => {
    // It is given either a size and bytes, or a picture that has one: format, type and picture.
    const [width, height] = more.length > 3 ? more : [more[2].width, more[2].height]
    note(gl, target, `${target} ${level}`, size(format, width, height))
  })
  watch('texImage3D', (gl, target, level, format, width, height, depth) =>
    note(gl, target, level, size(format, width, height, depth)),
  )
  watch('renderbufferStorage', (gl, target, format, width, height) =>
    note(gl, target, 0, size(format, width, height)),
  )
  watch('renderbufferStorageMultisample', (gl, target, samples, format, width, height) =>
    note(gl, target, 0, samples * size(format, width, height)),
  )
  watch('bufferData', (gl, target, data) => note(gl, target, 0, data?.byteLength ?? data))
  for (const name of ['deleteTexture', 'deleteBuffer', 'deleteRenderbuffer']) {
    watch(name, (_, object) => bytes.delete(object))
  }

  window.gpuMemory = () => {
    let sum = 0
    for (const parts of bytes.values()) for (const amount of parts.values()) sum += amount
    for (const gl of contexts) {
      // Colour and depth of every sample, and the picture that the page composes.
      const samples = Math.max(1, gl.getParameter(gl.SAMPLES))
      sum += gl.drawingBufferWidth * gl.drawingBufferHeight * (8 * samples + 4)
    }
    return sum
  }
}

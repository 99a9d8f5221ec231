import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { ktx2 } from '../maker/gltf/ktx2'
import { modelFiles, type Surface } from '../maker/gltf/model'

/** An upright square of 1 m, facing the viewer, under a picture that is red on her left and green on her right. */
async function board(): Promise<Surface> {
  const size = 64
  const pixels = new Uint8Array(size * size * 4)
  for (let at = 0; at < size * size; at++) {
    pixels.set(at % size < size / 2 ? [0, 255, 0, 255] : [255, 0, 0, 255], at * 4)
  }
  return {
    look: {
      name: 'board',
      picture: {
        path: 'board.ktx2',
        type: 'image/ktx2',
        bytes: await ktx2({ width: size, height: size, pixels }),
      },
    },
    mesh: {
      positions: Float64Array.of(-0.5, 0, 0, 0.5, 0, 0, 0.5, 1, 0, -0.5, 1, 0),
      triangles: Uint32Array.of(0, 1, 2, 0, 2, 3),
    },
    normals: [0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1],
    uvs: [0, 1, 1, 1, 1, 0, 0, 0],
  }
}

/** A character folder "board": nothing but the board, without a rig or a library. */
export async function writeBoard(folder: string): Promise<void> {
  const files = await modelFiles({
    joints: [{ name: 'root', parent: null, at: [0, 0, 0] }],
    pieces: [{ name: 'board', surfaces: [await board()] }],
  })
  const manifest = JSON.stringify({ name: 'Board', renderer: '3d', model: 'model.gltf' })
  await mkdir(join(folder, 'board'), { recursive: true })
  await writeFile(join(folder, 'board/manifest.json'), manifest)
  for (const { path, bytes } of files) await writeFile(join(folder, 'board', path), bytes)
}

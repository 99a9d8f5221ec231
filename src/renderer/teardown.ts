/*
 * Takes an avatar down once and for all. First what was built on top of her is disposed, then the
 * texture decoder, her model and the environment, and then the renderer with its context. Only at
 * the end are the references dropped, because the steps before still find through them what they
 * have to free. Calling it again does nothing.
 */
import { type Material, type Mesh, type Object3D, Texture } from 'three'
import type { Avatar3D } from './avatar3d'
import { noRig } from './rig/rig'
import { freeTexture } from './textures/free-texture'
import { disposeKTX2 } from './textures/texture-decoder'

/** Frees everything she holds on the graphics card, for good: a new character needs a new renderer. */
export function dispose(avatar: Avatar3D): void {
  if (avatar.disposed) return
  // Set before anything is freed: a picture that is still loading finds the flag when it arrives,
  // and is freed instead of shown.
  avatar.disposed = true
  disposeLayers(avatar)
  disposeKTX2(avatar.renderer)
  if (avatar.model) releaseModel(avatar.model)
  if (avatar.roomEnvironmentTarget) avatar.roomEnvironmentTarget.dispose()
  else avatar.scene.environment?.dispose()
  avatar.renderer.dispose()
  avatar.renderer.forceContextLoss()
  avatar.canvas.width = 1
  avatar.canvas.height = 1
  avatar.root.clear()
  avatar.scene.clear()
  forget(avatar)
}

function disposeLayers(avatar: Avatar3D): void {
  avatar.resources?.dispose()
  avatar.motion?.dispose()
  avatar.appearance?.dispose()
  avatar.volumeSkin?.dispose()
  avatar.hipCorrective?.dispose()
  avatar.armShape?.dispose()
  avatar.clearance?.dispose()
  avatar.hairContact?.dispose()
  avatar.clothOcclusion?.dispose()
  avatar.headAttachments?.dispose()
}

/** Frees the geometries, materials, textures and decoded images under a node. */
export function releaseModel(root: Object3D): void {
  root.traverse((node) => {
    const { geometry, material, customDepthMaterial } = node as Partial<Mesh>
    geometry?.dispose()
    customDepthMaterial?.dispose()
    // A mesh has one material, a list of them or none; flattening makes a list of each, and the
    // check skips the undefined of a plain node.
    for (const one of [material].flat()) if (one) releaseMaterial(one)
  })
}

function releaseMaterial(material: Material): void {
  // Looks through all properties, so no list of slots has to be kept. A texture that several
  // materials share comes by repeatedly, which does no harm.
  for (const value of Object.values(material)) {
    if (value instanceof Texture) freeTexture(value)
  }
  material.dispose()
}

function forget(avatar: Avatar3D): void {
  avatar.model = null
  avatar.options = null
  avatar.motion = null
  avatar.appearance = null
  avatar.resources = null
  avatar.bones = noRig().bones
  avatar.baseQuaternions.clear()
  avatar.channels.clear()
  avatar.eyeForward.clear()
  avatar.eyelids.clear()
  avatar.morphMeshes = []
  avatar.drivenMorphs.clear()
}

/*
 * Runs once from top to bottom, waiting for the model the query names, and marks the canvas after
 * its only render.
 */
import { AmbientLight, Box3, PerspectiveCamera, Scene, Vector3, WebGLRenderer } from 'three'
import { MeshoptDecoder } from 'three/addons/libs/meshopt_decoder.module.js'
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
import { KTX2Loader } from 'three/addons/loaders/KTX2Loader.js'

/** The least a page can do to show the same model: load it and draw it once. */
const renderer = new WebGLRenderer({ alpha: true, antialias: true })
renderer.setSize(innerWidth, innerHeight)
document.body.append(renderer.domElement)
const loader = new GLTFLoader()
  .setMeshoptDecoder(MeshoptDecoder)
  .setKTX2Loader(new KTX2Loader().detectSupport(renderer))
const { scene: model } = await loader.loadAsync(new URLSearchParams(location.search).get('model') ?? '')
const scene = new Scene().add(model, new AmbientLight())
const middle = new Box3().setFromObject(model).getCenter(new Vector3())
const camera = new PerspectiveCamera(30, innerWidth / innerHeight, 0.01, 50)
// Only x and y follow the model's middle; an unturned camera looks down -Z, so it needs no lookAt.
camera.position.copy(middle).setZ(3)
renderer.render(scene, camera)
// The observer in arrival.ts waits for `canvas.shown`: set before the render, it would end the
// measured time early.
renderer.domElement.className = 'shown'

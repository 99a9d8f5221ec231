import { BoxGeometry, Matrix4, Mesh, MeshStandardMaterial, type Object3D } from 'three'
import type { PoseSkeleton } from '../skeleton/pose-skeleton'
import type { VirtualSeat } from './solve/virtual-support'

/** What she sits on, shown only as far as one has to see why she doesn't fall. */
export class SeatBox {
  private mesh: Mesh<BoxGeometry, MeshStandardMaterial> | null = null

  /** Shows a seat in the space of her skeleton, or none. */
  show(space: Object3D, { left, up, forward }: PoseSkeleton, seat: VirtualSeat | null): void {
    this.mesh?.removeFromParent()
    this.mesh?.geometry.dispose()
    this.mesh?.material.dispose()
    this.mesh = null
    if (!seat) return
    const material = new MeshStandardMaterial({
      color: 0x9cabb7,
      transparent: true,
      opacity: 0.25,
      depthWrite: false,
    })
    const mesh = new Mesh(new BoxGeometry(...seat.size), material)
    mesh.name = 'pose-virtual-seat'
    // Whoever measures her body leaves it out.
    mesh.userData.poseSupport = true
    mesh.quaternion.setFromRotationMatrix(new Matrix4().makeBasis(left, up, forward))
    mesh.position.copy(seat.centre)
    space.add(mesh)
    this.mesh = mesh
  }
}

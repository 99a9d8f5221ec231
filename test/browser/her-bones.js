// Where her bones are in the world, by the names that her model gives them.
{
  const boneOf = (name) => window.character.options.bones.find((bone) => bone.name === name)
  window.placeOf = (name) => {
    const { node } = boneOf(name)
    return node.getWorldPosition(node.position.clone())
  }
  /** How it is turned from its rest. */
  window.turnOf = (name) => {
    const { node, world } = boneOf(name)
    const rest = node.quaternion.clone().setFromRotationMatrix(world)
    return node.getWorldQuaternion(node.quaternion.clone()).multiply(rest.invert())
  }
}

// Draws no picture of her but those that `drawOne` asks for: in software each takes longer than all else of its frame.
{
  let wanted = false
  for (const name of ['drawElements', 'drawArrays']) {
    const draw = WebGL2RenderingContext.prototype[name]
    WebGL2RenderingContext.prototype[name] = function (...values) {
      if (wanted) draw.apply(this, values)
    }
  }
  window.drawOne = async () => {
    wanted = true
    // At rest she is drawn four times a second.
    await window.simulation.run(300)
    wanted = false
  }
}

// Keeps hold of the character for the test, and draws no picture of her: in software a picture takes
// longer than everything else that the page does. Runs before the page's own script.
{
  WebGL2RenderingContext.prototype.drawElements = () => {}
  WebGL2RenderingContext.prototype.drawArrays = () => {}

  let renderer
  Object.defineProperty(window, 'PellitonAvatar3D', {
    get: () => renderer,
    set(published) {
      const create = (size) => {
        window.character = published.create(size)
        return window.character
      }
      renderer = { ...published, create }
    },
  })
}

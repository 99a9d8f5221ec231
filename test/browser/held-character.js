// Keeps hold of the character for the test. Runs before the page's own script.
{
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

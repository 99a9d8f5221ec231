// Draws no picture of her: in software a picture takes longer than everything else that the page does. Nor does it clear
// or copy one: the page would wait for that, and whatever it was doing then would seem slow.
for (const name of ['drawElements', 'drawArrays', 'clear', 'blitFramebuffer'])
  WebGL2RenderingContext.prototype[name] = () => {}

// Draws no picture of her: in software a picture takes longer than everything else that the page does.
WebGL2RenderingContext.prototype.drawElements = () => {}
WebGL2RenderingContext.prototype.drawArrays = () => {}

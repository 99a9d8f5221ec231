import { prepareGpuRenderer } from '../renderer/view/gpu-renderer'

// Runs while the rest of the page's script is on the line, when the page would have nothing to do.
prepareGpuRenderer()

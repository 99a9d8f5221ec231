import { readFile } from 'node:fs/promises'
import { defineConfig, type Plugin } from 'vite'
import { displayTable } from './src/portrait/bake-display'
import { decoderWorker } from './vite.decoder'
import { graphicsCalls } from './vite.graphics-calls'
import { shaderText } from './vite.shader-text'
import { shapeTextures } from './vite.shapes'

/**
 * Writes the page's document and the texture decoder's worker as files of their own.
 * The rendering library would start that worker from a blob, which inherits the page's
 * content policy and may then not run code from strings, as the decoder must.
 */
function stageFiles(): Plugin {
  return {
    name: 'stage-files',
    async generateBundle(_, bundle) {
      const document = await readFile('src/page/index.html', 'utf8')
      const files = Object.keys(bundle)
      const source = document
        .replace('</head>', `${preloads(files)}  </head>`)
        .replace(
          '<script ',
          `<script type="module" src="/page/${files.find((file) => CANVAS.test(file))}"></script>\n    <script `,
        )
      this.emitFile({ type: 'asset', fileName: 'index.html', source })
      this.emitFile({ type: 'asset', fileName: 'ktx2-worker.js', source: await decoderWorker() })
    },
  }
}

/** Runs ahead of the page's script, as soon as the rendering library is there. */
const CANVAS = /\/canvas-[^/]+\.js$/
/** The parts that the page's script is cut into, below. */
const SCRIPT = /\/(canvas|scene|drawing|her|stage)-[^/]+\.js$/
/** Parts that it asks for by itself, but she is sure to need, or as good as: they come with it, not after it. */
const SURE = /\/(late-layers|make-portrait)-[^/]+\.js$/

function preloads(files: readonly string[]): string {
  const links = (which: RegExp, kind: string) =>
    files.filter((file) => which.test(file)).map((file) => `  <link rel=${kind} href="/page/${file}" />\n  `)
  return [...links(SCRIPT, '"modulepreload"'), ...links(SURE, '"modulepreload" fetchpriority="low"')].join('')
}

/** Parts of the script ask for each other by such a line. */
const ASKED_FOR = /\bimport\((`\.[^`]+\.js`)\)/g

/** Lets a part that was lost or never came be asked for again: `part` in `src/renderer/patience.ts`. */
function askAgain(): Plugin {
  return {
    name: 'ask-again',
    enforce: 'post',
    generateBundle(_, bundle) {
      let found = 0
      for (const chunk of Object.values(bundle)) {
        if (chunk.type !== 'chunk') continue
        chunk.code = chunk.code.replace(ASKED_FOR, (_, address) => {
          found++
          return `import(${address}+(globalThis.partTry??\`\`))`
        })
      }
      if (found === 0) this.error('Parts of the script ask for each other in another way now.')
    },
  }
}

/** The tables by which portraits are developed for the screen: too large to be kept, and quick to make. */
function displayTables(): Plugin {
  return {
    name: 'display-tables',
    generateBundle() {
      for (const name of ['filmic', 'agx'] as const)
        this.emitFile({ type: 'asset', fileName: `vendor/color/${name}.rgba16f`, source: displayTable(name) })
    },
  }
}

/** Has the browser compile a file's functions beside the page's thread as it comes, instead of one by one as they run. */
const CALLED_AT_ONCE = '//# allFunctionsCalledOnLoad\n'

export default defineConfig({
  base: '/page/',
  publicDir: false,
  plugins: [stageFiles(), displayTables(), shapeTextures(), shaderText(), graphicsCalls(), askAgain()],
  worker: { format: 'es' },
  build: {
    outDir: process.env.STAGE_OUT ?? 'dist/page',
    emptyOutDir: true,
    target: 'es2022',
    modulePreload: false,
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      checks: { bundlerTimings: false }, // The film's tables take their second.
      input: { canvas: 'src/page/canvas.ts', puppy: 'src/page/puppy.ts' },
      output: {
        entryFileNames: ({ name }) => (name === 'puppy' ? name : 'parts/[name]-[hash].js'),
        chunkFileNames: 'parts/[name]-[hash].js',
        assetFileNames: 'parts/[name]-[hash][extname]',
        postBanner: ({ name }) => (/^(scene|drawing|her|late-layers)$/.test(name) ? CALLED_AT_ONCE : ''),
        // Side by side these parts get the better share of the network, which her model would else take.
        codeSplitting: {
          groups: [
            { name: 'scene', test: /three\.core/, priority: 2 },
            { name: 'drawing', test: /three\.module/, priority: 1 },
            {
              name: 'canvas',
              test: /src\/(page\/canvas|renderer\/view\/(gpu-renderer|colours-inside))/,
              priority: 1,
            },
            {
              name: 'her',
              test: /src\/(renderer|skeleton|options|motion|skin|hands|portrait|talk)\//,
              tags: ['$initial'],
            },
            // What is left of the page's script is asked for anew at each visit; this stays as it is.
            { name: 'stage', test: /src\/(?!page\/puppy)/, tags: ['$initial'] },
          ],
        },
      },
    },
  },
})

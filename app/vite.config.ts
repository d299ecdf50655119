// Builds the interface and serves it during development.

import { createReadStream, globSync, readFileSync } from 'node:fs'
import { join, normalize } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import tailwind from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'
import { moduleScripts } from './moduleScripts.ts'

export default defineConfig({
  root: `${import.meta.dirname}/renderer`,
  base: '/',
  plugins: [react(), tailwind(), textsAsJson(), facesFirst(), pdfFiles(), moduleScripts()],
  server: { host: '127.0.0.1', port: 5173, strictPort: true },
  // Only a worker imports d3-force. The development server would find it late, and reload the window at the first map.
  optimizeDeps: { include: ['d3-force'] },
  build: {
    outDir: '../dist',
    emptyOutDir: true,
    target: 'chrome140',
    // Files come from this machine, so another request costs less than a style sheet with fonts inside.
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 1500, // kB; read from this disk, not over a network
    // One import from the kit must not bring the rest of it along.
    rolldownOptions: { treeshake: { moduleSideEffects: [{ test: /renderer\/ui\//, sideEffects: false }] } },
  },
})

/** Builds the interface's texts in as JSON, which is parsed only when used and several times faster than literals. */
function textsAsJson(): Plugin {
  return {
    name: 'texts-as-json',
    apply: 'build',
    load: {
      filter: { id: /\/i18n\/catalogue\.ts$/ },
      async handler(id) {
        const { catalogue } = await import(pathToFileURL(id).href)
        const namespaces = Object.entries(catalogue).map(
          ([name, texts]) => `get ${name}() { return JSON.parse(${JSON.stringify(JSON.stringify(texts))}) }`,
        )
        return `export const catalogue = {${namespaces}}`
      },
    },
  }
}

/** The first screen shows no text before its two Latin fonts have loaded, so they load beside the script, not after. */
function facesFirst(): Plugin {
  return {
    name: 'faces-first',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler: (_html, { bundle = {} }) =>
        Object.keys(bundle)
          .filter((file) => /source-(sans-3-latin-wght|serif-4-latin-opsz)-normal/.test(file))
          .map((file) => ({
            tag: 'link',
            injectTo: 'head-prepend',
            attrs: { rel: 'preload', as: 'font', type: 'font/woff2', crossorigin: true, href: `/${file}` },
          })),
    },
  }
}

/** Files that the PDF library requests by name while it reads a document: character maps, fonts and decoders. */
function pdfFiles(): Plugin {
  const root = fileURLToPath(new URL('..', import.meta.resolve('pdfjs-dist')))
  return {
    name: 'pdf-files',
    configureServer(server) {
      server.middlewares.use('/pdf', ({ url = '' }, response, next) => {
        createReadStream(join(root, normalize(url)))
          .on('error', next)
          .pipe(response)
      })
    },
    generateBundle() {
      for (const file of globSync('{cmaps,iccs,standard_fonts,wasm}/*', { cwd: root })) {
        this.emitFile({ type: 'asset', fileName: `pdf/${file}`, source: readFileSync(join(root, file)) })
      }
    },
  }
}

import { resolve, sep } from 'node:path'
import { pathToFileURL } from 'node:url'
import { defineConfig } from 'vite'

const source = resolve('server') + sep

/** One file for the server: it starts at once, and without the compiler that runs it from source it needs half the memory. */
export default defineConfig({
  publicDir: false,
  build: { ssr: 'server/main.ts', outDir: 'dist/server', emptyOutDir: true, target: 'node20' },
  plugins: [
    {
      name: 'files beside the source stay there',
      transform: (code, id) => (id.startsWith(source) ? code.replaceAll('import.meta.url', JSON.stringify(pathToFileURL(id).href)) : undefined),
    },
  ],
})

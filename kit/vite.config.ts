import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

/** Builds the pages that show parts of the app on their own, for end-to-end tests and benchmarks. */
export default defineConfig({
  // Ignores the settings for a web host, like the app's own configuration.
  envPrefix: 'VITE_LOCAL_',
  plugins: [react()],
  build: {
    target: 'es2022',
    chunkSizeWarningLimit: 3000,
    rolldownOptions: { input: ['index.html', 'map_page/index.html'].map(page => `${import.meta.dirname}/${page}`) },
  },
})

import { fileURLToPath } from 'node:url';
import { defineConfig, type Plugin } from 'vite';
import react from '@vitejs/plugin-react';

export const extensions = ['.web.tsx', '.web.ts', '.web.js', '.tsx', '.ts', '.mjs', '.js', '.json'];

/** The browser has no animations of its own, as the library would say in the console of every phone. */
const quietAnimations: Plugin = {
  name: 'quiet-animations',
  transform: {
    filter: { id: /NativeAnimatedHelper/ },
    handler: (code) => code.replace('_warnedMissingNativeAnimated = false', '_warnedMissingNativeAnimated = true'),
  },
};

/** It asks for a native module at import; a press makes no sound in the browser anyway. */
const svgSound = {
  find: /^.*\/NativeSvgSoundModule$/,
  replacement: fileURLToPath(new URL('./src/core/ui/noSvgSound.js', import.meta.url)),
};

/** How long each plugin took says little on a busy computer, and nothing to whoever only starts the app. */
const checks = { bundlerTimings: false };

export default defineConfig(({ mode }) => ({
  plugins: [react(), quietAnimations],
  ...(process.env['VITE_CACHE'] ? { cacheDir: process.env['VITE_CACHE'] } : {}), // two runs at a time would share one
  define: { global: 'globalThis', __DEV__: JSON.stringify(mode !== 'production') },
  resolve: {
    alias: [
      { find: /^react-native$/, replacement: 'react-native-web' },
      {
        find: /^@react-native-vector-icons\/material-design-icons$/,
        replacement: fileURLToPath(new URL('./src/core/ui/noIcons.js', import.meta.url)),
      },
      svgSound,
    ],
    extensions,
  },
  worker: { format: 'es', rolldownOptions: { checks } },
  build: {
    target: 'esnext',
    rolldownOptions: {
      input: ['index.html', 'app.html', 'guest.html'], // the phone, the app in it, and who calls from a browser
      checks,
    },
    chunkSizeWarningLimit: 3000, // kB: every screen is there without a network too
  },
  optimizeDeps: {
    // The dev pre-bundler reads neither resolve.extensions nor aliases of relative paths.
    rolldownOptions: {
      resolve: { extensions },
      plugins: [
        { name: 'svg-sound', resolveId: { filter: { id: svgSound.find }, handler: () => svgSound.replacement } },
      ],
    },
    exclude: ['@sqlite.org/sqlite-wasm'], // pre-bundled, it looks for its .wasm in the wrong folder
  },
}));

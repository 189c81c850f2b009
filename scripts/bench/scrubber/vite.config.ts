import { defineConfig, mergeConfig } from 'vite';
import base from '../../../vite.config.ts';

/** The production build of one page, which shows nothing but a map. */
export default defineConfig((env) => {
  const config = mergeConfig(base(env), { root: import.meta.dirname, base: './' });
  return { ...config, build: { ...config.build, rolldownOptions: { input: `${import.meta.dirname}/index.html` } } };
});

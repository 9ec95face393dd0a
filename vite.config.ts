import { defineConfig, type Plugin } from "vite";

/** What reads all that the page has kept, with no other module: it does so while the rest is still on its way. */
const early = "early";
const startEarly: Plugin = {
  name: "start-early",
  transformIndexHtml: (_, { bundle = {} }) =>
    Object.values(bundle)
      .filter(({ type, name }) => type === "chunk" && name === early)
      .map(({ fileName }) => ({
        tag: "script",
        injectTo: "head",
        attrs: { type: "module", async: true, crossorigin: true, src: `./${fileName}` },
      })),
};

export default defineConfig({
  root: "src/renderer",
  plugins: [startEarly],
  base: "./",
  build: {
    outDir: "../../.build/pages",
    emptyOutDir: true,
    // Older targets settle `light-dark()` at the root, whatever scheme a part of the page has.
    target: "chrome123",
    modulePreload: { polyfill: false },
    assetsInlineLimit: 2048,
    chunkSizeWarningLimit: 2000,
    // "use client" says nothing to a page that has no server side.
    rolldownOptions: {
      checks: { moduleLevelDirective: false },
      // Each file that a window needs at once is a way to the shell and back, but the browser reads two side by side.
      output: {
        codeSplitting: {
          groups: [
            {
              name: early,
              test: /src.(renderer.app.surroundings.(kept|database|surroundings)|shared.(clock|read))\.ts$/,
            },
            { name: "packages", tags: ["$initial"], test: /node_modules/ },
            { name: "start", tags: ["$initial"] },
          ],
        },
      },
    },
  },
  server: { host: "127.0.0.1" },
});

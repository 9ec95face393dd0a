import { defineConfig } from "vite";

export default defineConfig({
  root: "src/renderer",
  base: "./",
  build: {
    outDir: "../../.build/pages",
    emptyOutDir: true,
    target: "chrome120",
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
            { name: "packages", tags: ["$initial"], test: /node_modules/ },
            { name: "start", tags: ["$initial"] },
          ],
        },
      },
    },
  },
  server: { host: "127.0.0.1" },
});

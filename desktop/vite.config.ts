import react from "@vitejs/plugin-react";
import { defaultClientConditions, defineConfig } from "vite";

export default defineConfig({
  root: `${import.meta.dirname}/renderer`,
  base: "./",
  plugins: [react()],
  // The pages read the TypeScript of the other workspaces, as tests do.
  resolve: { conditions: ["source", ...defaultClientConditions] },
  build: {
    outDir: "../dist/renderer",
    emptyOutDir: true,
    target: "chrome130",
    modulePreload: { polyfill: false },
    // The page's policy allows files of its own origin only, no data addresses.
    assetsInlineLimit: 0,
    // Pages come from this machine's disk, after the window's first paint: one large file is the fastest there.
    chunkSizeWarningLimit: 2000,
  },
});

import { defineConfig } from "vite";

/** One classic script that defines `bridge.expose`: the shell runs it before every page of ours. */
export default defineConfig({
  root: import.meta.dirname,
  publicDir: false,
  build: {
    outDir: "dist",
    emptyOutDir: false,
    target: "chrome130",
    lib: { entry: "bridge/bridge.ts", name: "bridge", formats: ["iife"], fileName: () => "bridge.js" },
  },
});

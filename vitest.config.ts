import { defineConfig } from "vitest/config";

// "source" makes a workspace's imports reach the TypeScript of the others, so that tests need no build.
const conditions = ["source"];

export default defineConfig({
  resolve: { conditions },
  ssr: { resolve: { conditions } },
  test: {
    include: ["{contracts,packages,backend,desktop,tools}/**/*.test.{ts,tsx}"],
    exclude: ["**/node_modules/**", "**/dist/**"],
    // Style sheets are read as they are, not as empty files.
    css: true,
    testTimeout: 20_000,
    hookTimeout: 60_000,
  },
});

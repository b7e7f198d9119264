import { defineConfig } from "vitest/config";

// Vitest groups failures with Map.groupBy when it prints them, which Node 20 lacks.
if (!("groupBy" in Map)) {
  Object.assign(Map, {
    groupBy<Key, Item>(items: Iterable<Item>, keyOf: (item: Item) => Key) {
      const groups = new Map<Key, Item[]>();
      for (const item of items) groups.set(keyOf(item), [...(groups.get(keyOf(item)) ?? []), item]);
      return groups;
    },
  });
}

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
    // Many tests start whole programs, on machines that are busy with other tests.
    testTimeout: 40_000,
    retry: process.env.CI ? 1 : 0,
    hookTimeout: 60_000,
  },
});

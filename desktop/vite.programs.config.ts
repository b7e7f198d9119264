import { join } from "node:path";
import { build, defineConfig, type EnvironmentOptions, type Plugin, type Rolldown } from "vite";

const root = join(import.meta.dirname, "..");

/** Built one by one, so that none loads what only another needs. */
const programs: Record<string, Record<string, string>> = {
  desktop: { index: "desktop/main/index.ts" },
  runner: { "runner-entry": "desktop/runner/runner-entry.ts" },
  tools: { "agent-tools": "packages/mcp/src/index.ts" },
  brain: {
    "backend/dist/index": "backend/src/index.ts",
    "backend/dist/runtime-entry": "backend/src/runtime-entry.ts",
  },
};

/** The programs as people run them: a few files each instead of hundreds. */
export default defineConfig({
  root,
  publicDir: false,
  plugins: [routesForClients()],
  environments: Object.fromEntries(Object.entries(programs).map(([name, input]) => [name, program(name, input)])),
  builder: {
    async buildApp({ build, environments }) {
      for (const name of Object.keys(programs)) await build(environments[name]!);
    },
  },
});

function program(name: string, input: Record<string, string>): EnvironmentOptions {
  return {
    resolve: {
      conditions: ["source", "module", "node"],
      noExternal: true,
      // Compiled ones, and what they load, stay where they were installed.
      external: ["@jellybrick/dbus-next", "@lydell/node-pty", "better-sqlite3", "x11"],
    },
    build: {
      ssr: true,
      outDir: "desktop/dist/program",
      emptyOutDir: name === "desktop",
      target: "node20",
      minify: false,
      sourcemap: true,
      rolldownOptions: {
        input,
        output: { entryFileNames: "[name].js", chunkFileNames: "[name]-[hash].js" },
      },
    },
  };
}

/** Who only asks the brain needs its routes. The checks of all answers would cost each process 60 MB. */
function routesForClients(): Plugin {
  const client = join(root, "packages/client/src/api-client.ts");
  let routes: Promise<string> | undefined;
  return {
    name: "routes-for-clients",
    enforce: "pre",
    // All clients get the same.
    sharedDuringBuild: true,
    resolveId: (source, importer) => (source === "./operations.ts" && importer === client ? "\0routes" : undefined),
    load(id) {
      if (id !== "\0routes") return;
      routes ??= readRoutes();
      return routes;
    },
  };
}

/** Bundles the table to run it here, as Node can't read its TypeScript. */
async function readRoutes(): Promise<string> {
  const { output } = (await build({
    configFile: false,
    publicDir: false,
    logLevel: "warn",
    ssr: { noExternal: true, resolve: { conditions: ["source"] } },
    build: { ssr: join(root, "packages/client/src/operations.ts"), write: false },
  })) as Rolldown.RolldownOutput;
  const { operations } = await import(`data:text/javascript,${encodeURIComponent(output[0].code)}`);
  const forTheBrain = new Set(["input", "answer", "access", "needs", "bodyLimit"]);
  const routes = JSON.stringify(operations, (name, value) => (forTheBrain.has(name) ? undefined : value));
  return `export const operations = ${routes};`;
}

// Brings a checkout to the point where it can run. Uses Node's own modules only: it runs before the install.
import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { accessSync, constants, existsSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { delimiter, dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

export const root = dirname(dirname(fileURLToPath(import.meta.url)));
const modules = join(root, "node_modules");
const installMark = join(modules, ".zova-install");
const buildMark = join(modules, ".zova-build");
const sourceDirs = ["contracts", "packages", "backend", "desktop"];
const notSource = /^(node_modules|dist|testing|page-tests)$|\.test\.tsx?$/;

/** The window's pages, the script before each page, and the programs. */
const bundles = ["vite.config.ts", "vite.bridge.config.ts", "vite.programs.config.ts"];

export async function setUp() {
  await install();
  await bundle();
}

/** Leaves compiled code beside the sources too, which tests and benchmarks start. */
export async function checkTypes() {
  await run("npx", ["tsc", "-b"], { failed: "ZOVA has type errors: they are listed above." });
}

async function install() {
  const wanted = createHash("sha1")
    .update(readFileSync(join(root, "package-lock.json")))
    .digest("hex");
  if (readOr(installMark) === wanted) return;
  const isFirst = !existsSync(modules);
  console.log(`Installing what ZOVA is built from.${isFirst ? " The first time takes a few minutes." : ""}`);
  // Some libraries ask for a newer Node than they need: only errors are worth a newcomer's attention.
  const quiet = ["--loglevel=error", "--no-audit", "--no-fund", "--no-update-notifier"];
  await run("npm", [isFirst ? "ci" : "install", ...quiet], {
    env: { ...process.env, ...nodeHeaders() },
    failed: "The install failed. If a compiler is missing, type: sudo apt-get install -y build-essential python3",
  });
  writeFileSync(installMark, wanted);
}

/** Where a library has to be compiled, the headers that came with this Node spare their download. */
function nodeHeaders() {
  const home = dirname(dirname(process.execPath));
  return existsSync(join(home, "include/node/node_version.h")) ? { npm_config_nodedir: home } : {};
}

async function bundle() {
  const wanted = fingerprint();
  if (readOr(buildMark) === wanted) return;
  console.log("Building ZOVA.");
  const vite = join(modules, ".bin/vite");
  const options = { cwd: join(root, "desktop"), failed: "ZOVA could not be built: the reason is above." };
  await Promise.all(bundles.map((config) => run(vite, ["build", "--config", config, "--logLevel", "warn"], options)));
  writeFileSync(buildMark, wanted);
}

/** Changes whenever a source file is added, removed or saved; tests are none. */
function fingerprint() {
  const hash = createHash("sha1");
  const walk = (dir) => {
    for (const entry of readdirSync(dir, { withFileTypes: true })) {
      if (notSource.test(entry.name)) continue;
      const path = join(dir, entry.name);
      if (entry.isDirectory()) walk(path);
      else hash.update(`${path}\0${statSync(path).mtimeMs}\0`);
    }
  };
  for (const dir of sourceDirs) walk(join(root, dir));
  return hash.digest("hex");
}

const chromiumNames = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome"];

/** ZOVA draws its windows with the machine's Chromium. */
export async function ensureChromium() {
  if (process.env.ZOVA_CHROMIUM || chromiumNames.some(onPath)) return;
  const command = ["apt-get", "install", "-y", "chromium"];
  if (process.getuid?.() === 0 && onPath("apt-get")) {
    console.log("Installing Chromium, which draws ZOVA's windows.");
    await run("apt-get", ["update", "-qq"], { failed: "The package lists could not be read." });
    await run(command[0], ["install", "-y", "-qq", "chromium"], { failed: "Chromium could not be installed." });
    return;
  }
  console.error(`ZOVA draws its windows with Chromium, which isn't on this machine. Type: sudo ${command.join(" ")}`);
  process.exit(1);
}

function onPath(name) {
  // Ubuntu's Chromium lies in the last one, also where a session's PATH doesn't name it.
  return [...(process.env.PATH ?? "").split(delimiter), "/snap/bin"].some((dir) => {
    try {
      accessSync(join(dir, name), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}

export async function run(command, args, { cwd = root, failed, env = process.env }) {
  const [status] = await once(spawn(command, args, { cwd, env, stdio: "inherit" }), "exit");
  if (status === 0) return;
  console.error(failed);
  process.exit(status ?? 1);
}

function readOr(file) {
  try {
    return readFileSync(file, "utf8");
  } catch {
    return undefined;
  }
}

import { ensureChromium, setUp } from "./setup.js";

await setUp();
await ensureChromium();
// In this very process: a second Node would cost the window a tenth of a second.
await import("../desktop/dist/program/index.js");

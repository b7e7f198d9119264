export { findChromium } from "./find-chromium.ts";
export * from "./shell.ts";
export { holdSingleInstance, type SingleInstance, type SingleInstanceOptions } from "./single-instance.ts";
export { startShell } from "./start-shell.ts";

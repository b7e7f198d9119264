/*
 * Starts the brain as soon as this module is loaded.
 */
import { runBrain } from "./start/run-brain.ts";

runBrain();

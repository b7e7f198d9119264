/*
 * Installs and bundles where needed, then checks the types.
 */
import { checkTypes, setUp } from "./setup.js";

await setUp();
await checkTypes();

import { config } from "zod/v4/core";

// The page's policy forbids compiled schemas. Import this before anything that builds one.
config({ jitless: true });

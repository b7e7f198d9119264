import { z } from "zod";

/** UTC with three digits and "Z": texts of one width, so that they sort as texts. */
export const IsoTime = z.string().regex(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/);
export type IsoTime = z.infer<typeof IsoTime>;

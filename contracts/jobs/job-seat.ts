import { z } from "zod";

/** The file by which the tools server of a running job's agent finds the brain and speaks as that job. Holds a credential. */
export const JobSeat = z.strictObject({ apiBase: z.url(), apiToken: z.string().min(1), jobId: z.string().min(1) });
export type JobSeat = z.infer<typeof JobSeat>;

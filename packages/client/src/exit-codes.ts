/** Another brain owns the data directory: look for it instead of starting one. */
export const BRAIN_EXIT_DATA_DIR_BUSY = 75;
/** Anything else that keeps a brain from running. Codes from 128 on would read as a crash of native code. */
export const BRAIN_EXIT_FAULT = 70;

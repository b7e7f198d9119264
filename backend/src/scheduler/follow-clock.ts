import { log } from "../log.ts";
import type { Pass } from "./scheduler.ts";

export const followClock: Pass = {
  name: "follow the clock",
  everyMs: 1000,
  run: (store) => {
    const jump = store.followClock();
    if (jump !== 0) log("warn", `the clock moved by ${Math.round(jump / 1000)} s; deadlines moved with it`);
  },
};

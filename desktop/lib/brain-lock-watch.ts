import { type BrainLockfile, brainBaseOf } from "@zova/client/lockfile";
import { type BrainCoords, decideBrainCoordsApply, type SettingsProfile } from "./settings.ts";

/** Empty tokens are left out, so that they don't replace the ones in use. */
export function brainCoordsFromLock(lock: BrainLockfile): BrainCoords {
  return {
    base: brainBaseOf(lock),
    ...(lock.token && { token: lock.token }),
    ...(lock.agentToken && { agentToken: lock.agentToken }),
  };
}

/** Turns a lockfile that changed under the running desktop into new coordinates. */
export function createBrainLockWatch(options: {
  /** Of a brain that lives. */
  readLock: () => BrainLockfile | undefined;
  current: () => SettingsProfile;
  apply: (coords: BrainCoords) => void;
}) {
  return {
    /** True when it applied coordinates. */
    tick(): boolean {
      const lock = options.readLock();
      if (!lock) return false;
      const coords = brainCoordsFromLock(lock);
      if (decideBrainCoordsApply({ current: options.current(), coords }).action !== "apply") return false;
      options.apply(coords);
      return true;
    },
  };
}

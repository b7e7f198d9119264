// The whole window over a scripted desktop: `window.fakeDesktop` is its other side.
import { installFakeBridge } from "./fake-bridge.ts";

installFakeBridge();
await import("../entry.tsx");

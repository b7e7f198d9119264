import "./theme/styles.ts";
import "./app/app.css";
import "./app/title-bar.css";
import { bootDeskAppearance } from "./theme/desk-appearance.ts";

window.addEventListener("error", ({ error, message }) => console.error("[renderer] uncaught error", error ?? message));
window.addEventListener("unhandledrejection", ({ reason }) => console.error("[renderer] unhandled rejection", reason));

// The window stays hidden until its page has reported a theme, so that comes before everything else.
bootDeskAppearance();

/** The empty frame of index.html stands there; a window that isn't visible draws no frames. */
const framePainted = new Promise((resolve) => {
  requestAnimationFrame(() => setTimeout(resolve));
  setTimeout(resolve, 100);
});
void framePainted.then(() => import("./app/mount.tsx")).then(({ mountApp }) => mountApp());

import "./theme/styles.ts";
import "./app/app.css";
import "./app/title-bar.css";
import { bootDeskAppearance } from "./theme/desk-appearance.ts";

window.addEventListener("error", ({ error, message }) => console.error("[renderer] uncaught error", error ?? message));
window.addEventListener("unhandledrejection", ({ reason }) => console.error("[renderer] unhandled rejection", reason));

// The window stays hidden until its page has reported a theme, so that comes before everything else.
// Meanwhile the page shows its empty frame.
bootDeskAppearance();
void import("./app/mount.tsx").then(({ mountApp }) => mountApp());
